import { makeAutoObservable, observableRef, runInAction } from "mobx"
import type { ReactNode } from "react"
import { appConfig } from "../../../metal/registries"
import { ajax } from "../../../org/envoy/ajax"
import { DialogParagraph, DialogTitle, WHOLE_TITLE } from "../../../org/kit/layers/dialog-text"
import { guides } from "../../../org/ports/guides"
import type { GuideListing } from "../../model/guide"

/** The published templates. The dialog and the gallery on the page show the same list. */
export class TemplateGalleryStore {
  data: GuideListing[] | null = null
  /** What to show of the last failure. */
  error: ReactNode = null
  state: "INITIAL" | "LOADING" | "SUCCESS" | "FAILURE" = "INITIAL"

  constructor() {
    makeAutoObservable(this, { data: observableRef, error: observableRef })
  }

  get loading(): boolean {
    return this.state === "LOADING"
  }

  async refresh(): Promise<void> {
    const { user, prefix } = appConfig("templates")!.browser
    this.state = "LOADING"
    try {
      const reply = await ajax<{ data: GuideListing[] }>(`/api/g/${user}`)
      const data = reply.data.filter(({ slug }) => slug.startsWith(prefix))
      runInAction(() => Object.assign(this, { data, error: null, state: "SUCCESS" }))
    } catch {
      runInAction(() => Object.assign(this, { error: noConnection, state: "FAILURE" }))
    }
  }
}

/** A template is a guide that puts its items into the outline. */
export const startTemplate = ({ owner, slug }: GuideListing) => guides.initGuide(`g/${owner.nickname}/${slug}`)

const noConnection = (
  <>
    <DialogTitle style={WHOLE_TITLE}>There is no internet connection</DialogTitle>
    <DialogParagraph>
      You need an internet connection to add from a template.
      <br />
      Please check your network settings, reload and try again.
    </DialogParagraph>
  </>
)
