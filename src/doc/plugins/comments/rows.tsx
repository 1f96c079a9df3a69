/*
 * Draws what sets comments apart from other rows: classes, the author and time above the text, the
 * header of the container and the "Reply" links. Rows fall into three kinds, told apart by
 * isComment, isHeader and isCommentText, and the hooks add classes and pieces according to the
 * kind. The buttons and links here go through one function that adds the comment and records the
 * event. Whether something may be added below an item decides if its link is drawn.
 */
import type { CSSProperties } from "react"
import { hooks, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon } from "../../../org/kit/icons/icon"
import { useFont } from "../../../org/kit/style/font-context"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { watchRender } from "../../../org/state/render-watchers"
import { isCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { isMirrorRoot } from "../../classes/mirrors/is-mirror"
import { redrawWhenNamesChange } from "../../collaboration/redraw-names"
import { RelativeTime } from "../../collaboration/relative-time"
import { COMMENTS_HEADER_CLASS } from "../../screen/rows"
import type { ItemContentEditableProps } from "../../ui/item/content/content-editable"
import { HoverButton } from "../../ui/item/hover-buttons"
import { nameIndent, PLACED_CONTROLS } from "../../ui/item/row-styles"
import { addComment, authorOf, isComment, isInComment } from "./rules"
import { putCommentStyles } from "./styles"

/** Authors, headers and "Reply" links. */
export function registerCommentRows(): void {
  hooks.middleware("item:classes", (row, next) => {
    const { item, classes } = row
    if (isComment(item)) {
      classes.push("comment", PLACED_CONTROLS)
      // Neighbouring levels look different: a comment with no comment above it is plain, a reply
      // to it has one and is the alternate, and a reply to that has two and is plain again.
      if (item.getAncestors().filter(isComment).length % 2) classes.push("comment-alternate")
    } else if (isHeader(item)) classes.push("comment", "comment-container", PLACED_CONTROLS)
    else if (isCommentText(item)) classes.push("comment-text")
    return next(row)
  })
  hooks.middleware("item:description", (row, next) => {
    // Put in front, so the author comes before the rest of the description.
    if (isComment(row.item)) row.words.unshift(`comment by ${authorOf(row.item)}`)
    return next(row)
  })
  hooks.middleware("item:name-component", (item, next) => (isHeader(item) ? ContainerHeader : next()))
  uiDecorators.decorate("item:name:before", ({ item, pieces }, next) => {
    if (isComment(item)) pieces.push(() => <Attribution item={item} />)
    return next()
  })
  // Every item of the text gets a link, and the styles show the last: a row isn't drawn again for a new sibling.
  uiDecorators.decorate("item:name:after", ({ item, pieces }, next) => {
    // Collapsed text has its link after the name, expanded text after its children. The two
    // conditions exclude each other, so an item doesn't get both.
    if (isCommentText(item) && !item.isVisuallyExpanded) pieces.push(() => drawBottomLink(item))
    return next()
  })
  uiDecorators.decorate("item:children:after", ({ item, pieces }, next) => {
    if (isCommentText(item) && item.isVisuallyExpanded) pieces.push(() => drawBottomLink(item))
    return next()
  })
  // The author's name is worked out while drawing, so a changed name shows only after a redraw.
  redrawWhenNamesChange(".commentAttribution")
  // The styles are put in again when the theme or the font changes, as they depend on both.
  watchRender(putCommentStyles, (_state, theme, font) => [theme, font])
}

export const drawCommentButton = (item: Item) => (
  <HoverButton
    key="comment"
    label={isInComment(item) ? "Reply" : "Comment"}
    className="commentButton"
    onClick={() => comment(item, "Comment: Hover button clicked")}
  >
    <Icon icon="comment-alt" pack="fas" className="commentButtonGround" />
    <Icon icon="comment-alt-lines" />
  </HoverButton>
)

/**
 * A container inside a comment isn't drawn as a header.
 */
const isHeader = (item: Item) => isCommentContainer(item) && !isInComment(item.parent)

/**
 * The direct children of a comment that carry on its text. Replies, containers and backlinks are
 * children as well but get no link, since what the link answers is the comment.
 */
function isCommentText(item: Item): boolean {
  const { parent } = item
  return parent !== null && isComment(parent) && !isComment(item) && !isCommentContainer(item) && !item.isBacklinkRoot
}

function comment(item: Item, event: string) {
  // Has to come before the comment is added, so that a double click makes one comment and not two.
  ignoreSecondClick()
  addComment(item)
  trackAppEvent(event)
}

function Attribution({ item }: { item: Item }) {
  // For a mirror, the time is that of the item it shows. Without a numeric ct there is no date,
  // and the author stands alone.
  const { ct, projectTree } = item.toDestination()
  const date = typeof ct === "number" ? projectTree?.clientTimestampToDate(ct) : undefined
  // On touch screens the text's place follows its size.
  const indent = { "--text-indent": `${nameIndent(useFont())}px` } as CSSProperties
  return (
    <div className="commentAttribution" style={indent}>
      <span className="commentAttributionName">{authorOf(item)}</span>
      {"\u00a0 • \u00a0"}
      {date && <RelativeTime date={date} />}
    </div>
  )
}

const drawBottomLink = (item: Item) => (
  <div className="commentBottom">
    <ReplyLink item={item.parentOrThrow} event="Comment: Comment bottom reply button clicked" />
  </div>
)

function ReplyLink({ item, event }: { item: Item; event: string }) {
  // Nothing can be added below such an item, so there is no link either.
  if (item.childrenAreInReadOnlyTree) return null
  return (
    <button
      type="button"
      className="commentReply"
      tabIndex={-1}
      onMouseDown={keepFocus}
      onClick={() => comment(item, event)}
    >
      Reply
    </button>
  )
}

const HEADER_EVENT = "Comment: Comment container button clicked"

/**
 * Takes the place of the editable name, so the header's text can't be changed. Its "Reply" link
 * begins a new comment on the item that the container belongs to, not a reply to one of the
 * comments.
 */
function ContainerHeader({ item }: ItemContentEditableProps) {
  return (
    <div
      className={`content readOnly ${COMMENTS_HEADER_CLASS}`}
      role="group"
      aria-label="Comments"
      onMouseDown={keepFocus}
    >
      <Icon icon="message-lines" />
      <span>Comments</span>
      <ReplyLink item={commentedItem(item)} event={HEADER_EVENT} />
    </div>
  )
}

/**
 * A container that is the page itself takes the comment, since its parent has no row. So does a mirror of one: the item
 * that it lies in has comments of its own.
 */
const commentedItem = (container: Item) =>
  isMirrorRoot(container) ? container : (container.visibleParent ?? container)
