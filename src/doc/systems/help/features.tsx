/*
 * Renders the two forms of the features pane from the same module of lists: a video library, or a
 * page of illustrated sections under an index. In the second form, the index links and the
 * sections meet through `sectionId`, which turns a feature's name into an element id on both
 * sides. A click on a link is handled in code, which scrolls to the section with that id.
 */
import type { MouseEvent } from "react"
import { DialogParagraph } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { scrollBehavior } from "../../../org/platform/stillness"
import { featureGuide, featureVideos } from "./feature-lists"
import { VideoLibrary } from "./video-library"

export function FeatureVideos() {
  return <VideoLibrary books={featureVideos} listTitle="More Features" />
}

/** An index, and for each feature a paragraph beside its moving pictures. */
export function FeatureGuide() {
  const theme = useTheme()
  const line = `1px solid ${theme.lineColor}`
  // The entries run down the first column before the second begins. That needs a fixed number of
  // rows, so it is worked out from the list: 26 features over 3 columns give ceil(8.67) = 9 rows,
  // filled with 9, 9 and 8 names.
  const index = {
    display: "grid",
    gridAutoFlow: "column",
    gridTemplate: `repeat(${Math.ceil(featureGuide.length / 3)}, 22px) / repeat(3, 1fr)`,
    justifyItems: "start",
    paddingBottom: 16,
    borderBottom: line,
    fontSize: 14,
  }
  const link = { color: theme.buttonHoverColorPrimary, textDecoration: "none", ...focusRing }
  const section = { display: "grid", gridTemplateColumns: "1fr 1fr", gap: 12, padding: "16px 0", borderBottom: line }
  const picture = { display: "block", width: "100%", aspectRatio: "16 / 9", borderRadius: 6, outline: line }
  return (
    <>
      <nav aria-label="All features" className={cssClass(index)}>
        {featureGuide.map(({ name }) => (
          <a key={name} href={`#${sectionId(name)}`} className={cssClass(link)} onClick={event => jump(event, name)}>
            {name}
          </a>
        ))}
      </nav>
      {featureGuide.map(({ name, text, pics }) => (
        <div key={name} id={sectionId(name)} className={cssClass(section)}>
          <div>
            <h2 className={cssClass({ fontSize: 16, fontWeight: "bold" })}>{name}</h2>
            <DialogParagraph style={{ margin: "8px 0 0" }}>{text}</DialogParagraph>
          </div>
          <div className={cssClass({ display: "grid", alignContent: "start", gap: 8 })}>
            {pics.map(pic => (
              <img key={pic} loading="lazy" src={`/media/help/${pic}`} alt={name} className={cssClass(picture)} />
            ))}
          </div>
        </div>
      ))}
    </>
  )
}

/**
 * "Files & images" becomes `files_images`, and "Jump to-menu" becomes `jump_to_menu`. A name needs
 * at least one ASCII letter or digit, since `match` gives null without one and the `join` would
 * throw.
 */
const sectionId = (name: string) =>
  name
    .toLowerCase()
    .match(/[a-z0-9]+/g)!
    .join("_")

/** Following the link would be a change of location, which closes the dialog. */
function jump(event: MouseEvent, name: string) {
  event.preventDefault()
  document.getElementById(sectionId(name))?.scrollIntoView({ behavior: scrollBehavior() })
}
