import type { Provider } from "../../metal/app"
import { hooks } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { pageStart } from "../../org/ports/page"
import { type InitialTags, tagging } from "../../org/ports/tagging"
import { getTagRegexps, useRichTags } from "../../org/text/find-tags"
import type { SearchIndexItem, TaggingReply, TaggingRequest } from "../../workers/messages"
import { isMirror } from "../classes/mirrors/is-mirror"
import { findItemByProjectIdGlobally } from "../lookups/find-items"
import { getMainProjectTree } from "../lookups/open-trees"
import type { ItemRecord } from "../model/item-record"
import { getTagAutocompleter, type TagAutocompleter } from "./tag-autocompleter"
import { initializeGlobalDescendantTagCounts, mayHoldTags, TagManager } from "./tag-counts"

declare module "../../metal/keys" {
  interface Services {
    "tagging:init": (records: ItemRecord[]) => void
    "tagging:tags": TagAutocompleter
  }
}

/** How long the start waits for the worker once the trees stand, in milliseconds. */
const LONGEST_WAIT = 1500

/** Counts the tags of every item, every subtree and the whole document, and offers them while one is typed. */
const taggingProvider: Provider = {
  name: "doc/tagging",

  register(app) {
    const client = new TaggingWorkerClient()
    let initialTags: InitialTags | undefined
    app.resolver("tagging:init", () => records => client.initialize(records))
    app.resolver("tagging:initialTags", () => async () => (initialTags = await client.initialTags()))
    app.resolver("tagging:tags", getTagAutocompleter)

    pageStart.bind({
      initTagging(state, records) {
        useRichTags(state.settings.features.rich_tags === true)
        app.resolve("tagging:init")(records)
      },
    })
    tagging.bind({
      createTagManager: item => new TagManager(item),
      initializeGlobalDescendantTagCounts,
      itemMoved(item, from, to) {
        // A mirror's manager is its original's, which stays where it is.
        if (isMirror(item)) return
        if (!from) initializeGlobalDescendantTagCounts(item)
        item.tagManager?.itemMoved(from?.projectReference ?? null, to?.projectReference ?? null)
      },
    })

    const autocompleter = getTagAutocompleter()
    hooks.before("app:trees-created", () => {
      initializeGlobalDescendantTagCounts(getMainProjectTree().rootProject, initialTags)
      initialTags = undefined
    })
    hooks.before("operation:make-shared-subtree-placeholder", () => {
      // A list that was open already brings its tags along.
      if (app.maybe("app:is-initialized")?.()) initializeGlobalDescendantTagCounts(getMainProjectTree().rootProject)
    })
    hooks.before("editor:edited", ({ element, text }) => autocompleter.updateDisplay(element, null, text))
    hooks.before("editor:caret-move", () => autocompleter.followCaret())
  },
}

export default taggingProvider

/** Has the tagging worker count the tags of the start. Whatever it doesn't answer for, the page counts itself. */
class TaggingWorkerClient {
  private worker: Worker | undefined
  private sent: SearchIndexItem[] = []
  /** Nothing when the worker has failed. */
  private answer: Promise<InitialTags | undefined> | undefined

  constructor() {
    // Now, so that it has loaded when the outline comes.
    try {
      this.worker = new Worker(new URL("../../workers/tagging.ts", import.meta.url), { type: "module" })
    } catch (error) {
      reportLog(error)
      return
    }
    this.answer = answerOf(this.worker)
  }

  initialize(records: ItemRecord[]): void {
    const lists = [records]
    for (let list = lists.pop(); list; list = lists.pop()) {
      for (const { id, nm, no, ch } of list) {
        // Copying the others to the worker would cost the page more than all the counting.
        if (mayHoldTags(nm) || mayHoldTags(no)) this.sent.push([id, nm, no])
        if (ch?.length) lists.push(ch)
      }
    }
    const config = { taggingRegExp: getTagRegexps().TAG_WITH_BOUNDARY_REGEXP }
    this.worker?.postMessage({ cmd: "initialize", args: { items: this.sent, config } } satisfies TaggingRequest)
  }

  /** The worker's counts that still hold now that the trees are there. Ends the worker. */
  async initialTags(): Promise<InitialTags> {
    const timeLimit = () => new Promise<undefined>(resolve => setTimeout(resolve, LONGEST_WAIT))
    const counted = this.sent.length ? await Promise.race([this.answer, timeLimit()]) : undefined
    const { sent } = this
    this.worker?.terminate()
    this.worker = this.answer = undefined
    this.sent = []
    return counted ? stillValid(counted, sent) : new Map()
  }
}

function answerOf(worker: Worker): Promise<InitialTags | undefined> {
  return new Promise(resolve => {
    worker.addEventListener("message", ({ data }: MessageEvent<TaggingReply>) => resolve(data.args.data))
    worker.addEventListener("error", event => {
      // Else the page would take it for an error of its own.
      event.preventDefault()
      reportLog(event.error ?? event.message ?? "The tagging worker could not be loaded")
      resolve(undefined)
    })
  })
}

const noTags = {}

function stillValid(counted: InitialTags, sent: SearchIndexItem[]): InitialTags {
  const valid = new Map<string, Record<string, number>>()
  for (const [id, name, note] of sent) {
    const item = findItemByProjectIdGlobally(id)
    // The stored operations of an offline start have run since the texts were sent.
    if (!item || item.nm !== name || item.no !== note) continue
    const tags = counted.get(id)
    // A tag in a link to an item doesn't count, and the worker can't tell where a link leads.
    if (!tags || !(name?.includes("<a ") || note?.includes("<a "))) valid.set(id, tags ?? noTags)
  }
  return valid
}
