/*
 * Connects comments to the rest of the app: the ways to begin one, the keys inside one, how
 * searches and arriving changes show them, and the page's scrolling and caret. The entries and
 * keys lead to addComment of the rules, and the "comment:begun" hook then brings the new row into
 * sight. The handlers are middleware, so one that doesn't apply has to call next, and one that
 * returns without it ends the chain. Drawing the rows is left to registerCommentRows.
 */
import { focusItemNameEnd, getCaretInContent } from "../../../editor/caret"
import { letTypingJoinNewestStep } from "../../../editor/content"
import type { App, Provider } from "../../../metal/app"
import type { HookStep } from "../../../metal/keys"
import { hooks, ioc, reactor, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { cssClass } from "../../../org/kit/style/css-class"
import { platformFlags } from "../../../org/platform/flags"
import { getAppState } from "../../../org/state/store"
import { isCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { asksForMyMentions, isInSharedSpace } from "../../collaboration"
import { isCommand } from "../../commands/shortcuts"
import { isFeatureOn } from "../../features/feature"
import { getProjectReferenceFromElement, nameContent, rowToEdit } from "../../screen/rows"
import { getActiveSearchQuery } from "../../search/tree/active-search"
import { drawCommentButton, registerCommentRows } from "./rows"
import { addComment, canComment, commentRulesProvider, isComment, isInComment } from "./rules"

/** Conversations inside the outline. A comment is an item like any other, so it syncs, undoes and is found. */
const commentsProvider: Provider = {
  name: "doc/plugins/comments",

  provide: () => [commentRulesProvider],

  register(app) {
    registerCommentRows()
    registerEntries(app)
    registerKeys()
    registerSearch()
    hooks.middleware("comment:begun", (comment, next) => {
      reveal(comment)
      return next()
    })
    hooks.middleware("search-results-navigator:selected", (row, next) => {
      offerReply(row)
      return next()
    })
  },

  boot() {
    reactor.plug({ reactor: { App: { init: () => markSharedPage(getAppState().currentItem) } } })
    // The class on the body depends on the open page, so it is set again after each change of
    // location and not just at the start.
    ioc("location:change:after").add(location => markSharedPage(location.toItem()))
  },
}

export default commentsProvider

const isOffered = () => isFeatureOn("update_notifications") || isFeatureOn("team_spaces")

function registerEntries(app: App) {
  uiDecorators.decorate("item:name:hoverButtons", ({ item, buttons }, next) => {
    // Counts only with update_notifications on. With team_spaces alone, the button also shows on
    // items whose children can't be changed.
    const isViewOnly = isFeatureOn("update_notifications") && item.childrenAreInReadOnlyTree
    if (isOffered() && !isViewOnly && isInSharedSpace(item) && !isCommentContainer(item) && !item.isBacklinkRoot) {
      buttons.push(() => drawCommentButton(item))
    }
    return next()
  })
  uiDecorators.decorate("item:menu:elements", (props, next) => {
    if (!isOffered() || props.isReadOnly) return next()
    const action = () => {
      // As it closes, the menu gives the focus back to its button.
      setTimeout(() => addComment(props.item))
      trackAppEvent("Comment: Item menu button clicked")
    }
    return next({
      ...props,
      elements: [...props.elements, { icon: "comment-alt-lines", label: "Add comment", action }],
    })
  })
  app.resolver("slash.commands:comment", () => ({
    group: "Actions",
    label: "Add comment",
    icon: "comment-alt-lines",
    available: item => item !== undefined && canComment(item),
    execute: ({ items: [item] }) => void addComment(item),
  }))
}

function registerKeys() {
  // True lets Enter create a row although the caret is within the text. With the caret at 0 the
  // usual rules decide, so Home and Enter begin another comment above.
  hooks.middleware("item:create-after?", ({ content, item }, next) => {
    return (isInComment(item) && getCaretInContent(content).end > 0) || next()
  })
  // Enter goes on with the text of one's own comment, and replies to somebody else's.
  hooks.middleware("item:create-after:position", (item, next) => {
    // Place 0 makes the new row the first child. One's own text inside a comment goes on to next
    // and gets a sibling instead, so "x Enter y" gives x / y. The item is expanded first, else the
    // new row would be hidden.
    if (!isComment(item) && !(item.isReadOnly() && isInComment(item))) return next()
    item.isExpanded = true
    return [item, 0]
  })
  hooks.middleware("editor:key-down", replyByTyping)
}

const replyByTyping: HookStep<"editor:key-down"> = ({ editor, event }, next) => {
  // Keys that write a character have a name of length 1, such as "a", unlike "Enter" or
  // "Backspace". With a command key held they are shortcuts.
  const isLetter = event.key.length === 1 && !isCommand(event)
  const item = isLetter ? editor.item : undefined
  if (!item || !isInComment(item) || !item.isReadOnly() || item.childrenAreInReadOnlyTree) return next()
  // Else the browser would type the letter once more, into the reply.
  event.preventDefault()
  // The letter goes into the reply at once, and what is typed next joins the same undo step, so
  // one undo takes back the whole reply.
  if (addComment(item, event.key)) letTypingJoinNewestStep()
}

function registerSearch() {
  // Comments lose the "mentioned" annotation in the list of updates; other items keep theirs.
  hooks.middleware("updates:display-annotations", ({ annotations, item }, next) =>
    isComment(item) ? next({ item, annotations: annotations.filter(({ action }) => action !== "mentioned") }) : next(),
  )
  // A comment that mentions the user is shown with its whole text and its replies.
  hooks.middleware("tree-search:results-batch", ({ matches }, next) => {
    if (matches.length && asksForMyMentions()) {
      for (const [item] of matches) if (isComment(item)) item.projectReference.expandOrCollapseAllDescendants(true)
    }
    return next()
  })
  hooks.middleware("operation:subtree:create", ({ subtree }, next) => {
    showArrival(subtree)
    return next()
  })
}

/** Keeps a conversation in sight while it grows. */
function showArrival(item: Item) {
  const query = getActiveSearchQuery()
  // Other searches keep their results as they are; just the list of the user's mentions grows with
  // a conversation.
  if (query && !asksForMyMentions()) return
  // What is expanded is each user's own: the others would find the first comment hidden below its header.
  if (!query && isCommentContainer(item)) item.isExpanded = true
  const { parent } = item
  if (!parent || !isInComment(item)) return
  // A reply below a collapsed parent stays hidden, unless the parent was itself brought into the
  // search or the reply matches the query.
  if (!parent.isCreatedForSearch && !parent.isExpanded && !query?.matches(item).matches) return
  // Marks the item as part of the running search, which also lets replies to it pass the check
  // above.
  if (query) item.isCreatedForSearch = true
  item.isExpanded = true
}

const ROOM_BELOW = 200

function reveal(comment: Item) {
  const row = rowToEdit(comment)
  if (!row) return
  focusItemNameEnd(row)
  // In a window 800 high, a row that ends at 700 gives 700 + 200 - 800 = 100 to scroll. One that
  // ends at 500 gives -100, and the page stays.
  const missing = row.getBoundingClientRect().bottom + ROOM_BELOW - window.innerHeight
  if (missing > 0) window.scrollBy(0, missing)
}

/** The class of the body that stretches one comment across a phone's screen. The row itself may be made anew. */
let widening: string | undefined

function widen(row: HTMLElement, item: Item) {
  // The former class goes first, so one comment at most is widened, and none after a row that
  // isn't a comment.
  if (widening) document.body.classList.remove(widening)
  if (!row.classList.contains("comment")) return
  // A row that begins 40 pixels from the window's edge is moved by -40, so it starts at the edge.
  const place = { position: "relative", left: -row.getBoundingClientRect().left, width: "95vw" }
  widening = cssClass({ [`&.isInVewUpdatesMode .comment[projectid="${CSS.escape(item.id)}"]`]: place })
  document.body.classList.add(widening)
}

function offerReply(row: HTMLElement) {
  const name = nameContent(row)
  const item = name && getProjectReferenceFromElement(name).getItem()
  if (!name || !item) return
  const mayReply = !item.childrenAreInReadOnlyTree
  // With a keyboard the caret in the row is enough, as replyByTyping turns the first letter into a
  // reply. The mobile layout gets a button to tap instead.
  if (!platformFlags.mobileLayout) {
    focusItemNameEnd(row)
    if (mayReply && isInComment(item)) ioc("app:tooltip:show-under-caret")(() => "type to comment")
    return
  }

  widen(row, item)
  if (!mayReply) return
  const { left, bottom } = name.getBoundingClientRect()
  const drawButton = (close: () => void) => (
    <button
      type="button"
      style={{ all: "unset" }}
      onClick={() => {
        addComment(item)
        close()
      }}
    >
      tap to comment
    </button>
  )
  ioc("app:tooltip:show-at")(drawButton, [left + 30, bottom])
}

/** For the user's own style sheets. */
function markSharedPage(page: Item | null | undefined) {
  // The fallback matters: given undefined, toggle would flip the class instead of removing it.
  const isShared = page?.getAncestors().some(above => above.isEmbedded() || above.sharedInfo) ?? false
  document.body.classList.toggle("isShared", isShared)
}
