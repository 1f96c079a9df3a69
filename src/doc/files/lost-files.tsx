import { when } from "mobx"
import { ioc } from "../../metal/registries"
import { cssClass } from "../../org/kit/style/css-class"
import { whenTypingPauses } from "../../org/platform/user-acts"

interface LostFile {
  name: string
  /** A sentence that also tells what helps. */
  reason: string
}

/** Files of one batch fail at nearly the same time. */
const GATHERING_MS = 300

let untold: LostFile[] = []
let told: { files: LostFile[]; dialog: unknown } | undefined
let isTelling = false

/**
 * Tells that a file isn't stored. Its user may have deleted the original, so he must learn it: one dialog names all such
 * files and stays until he closes it.
 */
export function tellLost(name: string, reason: string): void {
  untold.push({ name, reason })
  if (isTelling) return
  isTelling = true
  void tell()
}

async function tell() {
  const dialogs = ioc("dialogs")
  const isFree = () => !dialogs.current || dialogs.current === told?.dialog
  await new Promise(resolve => setTimeout(resolve, GATHERING_MS))
  do {
    // Somebody may be writing in another dialog.
    await when(isFree)
    await whenTypingPauses()
  } while (!isFree())
  const files = [...(dialogs.current && told ? told.files : []), ...untold]
  untold = []
  isTelling = false
  const title = files.length === 1 ? "A file was not uploaded" : `${files.length} files were not uploaded`
  dialogs.showAlert(<LostFiles files={files} />, title)
  told = { files, dialog: dialogs.current }
}

function LostFiles({ files }: { files: LostFile[] }) {
  const reasons = [...new Set(files.map(({ reason }) => reason))]
  return reasons.map(reason => (
    <section key={reason} className={cssClass({ marginBottom: 12 })}>
      {reason}
      <ul
        className={cssClass({
          maxHeight: 240,
          margin: "4px 0 0",
          paddingLeft: 24,
          overflow: "auto",
          listStyle: "disc",
        })}
      >
        {files
          .filter(file => file.reason === reason)
          .sort((a, b) => a.name.localeCompare(b.name))
          .map(({ name }, place) => (
            <li key={place}>{name}</li>
          ))}
      </ul>
    </section>
  ))
}
