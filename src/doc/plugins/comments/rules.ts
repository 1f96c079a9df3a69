import type { Provider } from "../../../metal/app"
import type { HookStep } from "../../../metal/keys"
import { hooks, reactor } from "../../../metal/registries"
import { ServiceContainer } from "../../../metal/service-container"
import { trackAppEvent } from "../../../org/bookkeeper"
import { generateGuid } from "../../../org/util/guid"
import { isCommentContainer, isEmptyCommentContainer } from "../../classes/comment-container"
import { registerCoreDecorator } from "../../classes/core-decorators"
import type { Item, ItemDecorator, NewItem } from "../../classes/item"
import { isMirrorRoot } from "../../classes/mirrors/is-mirror"
import { wouldShowToOthers } from "../../classes/readers"
import type { Reference } from "../../classes/reference"
import { getUserNames, isInSharedSpace } from "../../collaboration"
import { MentionCandidate } from "../../collaboration/mention-targets"
import type { CreationPosition } from "../../commands/items/create-item"
import { isFeatureOn } from "../../features/feature"
import type { ItemRecord } from "../../model/item-record"
import { storedId } from "../../model/project-ids"
import { marksComment } from "../../rules/comment-mark"
import { escapeMarkupText } from "../../text/markup/escape-text"
import { changeOutline } from "../../undo/change-outline"

declare module "../../classes/item" {
  interface Metadata {
    /** An older mark of a comment: read, never written. */
    cmnt?: boolean
  }
}

declare module "../../../metal/keys" {
  interface HookValues {
    /** The user has begun this comment, and is about to write in it. */
    "comment:begun": Item
  }
}

/** All of comments that needs no screen: where they go, and who may change them. */
export const commentRulesProvider: Provider = {
  name: "doc/plugins/comments/rules",

  register() {
    commentServices.resolver("is-comment-container", () => isCommentContainer)
    commentServices.resolver("location-for-comment", () => locationForComment)
    commentServices.resolver("item:can-comment", () => canComment)
    registerCoreDecorator(CommentDecorator)
    hooks.middleware("item:create-under", markAsComments)
    reactor.plug({
      reactor: {
        ProjectItem: {
          duplicate({ original, duplicate }) {
            if (!isComment(original) || !isByAnother(original)) return
            // The copy stands under the user's name, who hasn't said this. Nor has he made the button that a name may hold.
            const author = authorOf(original).replaceAll("#", "")
            duplicate.nm = `${escapeMarkupText(author)}: ${duplicate.nm}`
          },
        },
      },
    })
  },
}

/** The feature's own services. `ioc` doesn't know these keys. */
const commentServices: { resolver(key: string, factory: () => unknown): void } = new ServiceContainer()

export function isComment(item: Item): boolean {
  return marksComment(item.toDestination().metadata) && !item.isBacklinkRoot
}

export const authorOf = (item: Item): string => getUserNames().get(String(item.toDestination().cb)) || "Anonymous"

/** The owner's own items name no creator. */
const isByAnother = (item: Item) => (item.cb ?? item.ownerId) !== item.projectTree?.userId

/** The comment that the item is, or the nearest that it lies in. */
function commentRootOf(item: Item | null | undefined): Item | undefined {
  for (let each = item?.toDestination(); each; each = each.pa) if (isComment(each)) return each
  return undefined
}

export const isInComment = (item: Item | null | undefined): boolean => commentRootOf(item) !== undefined

export const canComment = (item: Item): boolean =>
  hooks("item:can-comment", { item }, isFeatureOn("update_notifications"))

/** Comments on the item, or replies to it. `typed` is the first character of the text. */
export function addComment(item: Item, typed = ""): Item | undefined {
  if (!canComment(item) && !isFeatureOn("update_notifications")) {
    hooks("dialog:on-comment", { item }, false)
    return undefined
  }
  if (item.childrenAreInReadOnlyTree || item.isBacklinkRoot) return undefined
  const comment = changeOutline(() => {
    if (!item.isExpanded) item.isExpanded = true
    const nm = commentMentionPrefix(item) + escapeMarkupText(typed)
    const [parent, position] = locationForComment(item)
    const [created] = parent.createUnder([{ nm, metadata: { layoutMode: "cmnt" } }], position)
    // Inside the batch, so that redo brings the caret back into the comment.
    if (created) hooks("comment:begun", created, undefined)
    return created
  })
  if (comment) trackAppEvent("Comment: Created")
  return comment
}

/** Mentions of the others in the thread, each followed by a blank. */
function commentMentionPrefix(item: Item): string {
  const root = commentRootOf(item) ?? item
  // Visitors have no account that a mention could reach.
  const leftOut = [String(root.projectTreeOrThrow.userId), "-1"]
  const people = [...MentionCandidate.fromContentOf(root), MentionCandidate.fromAuthorOf(root) ?? []].flat()
  return MentionCandidate.dedupe(people.filter(({ id }) => !leftOut.includes(id)))
    .map(person => `${person.toMarkup()} `)
    .join("")
}

/** Makes the item's container if there is none yet. A reply stands after the comment's text, before older replies. */
function locationForComment(item: Item): CreationPosition {
  const children = item.initChildrenIfNeeded()
  if (isInComment(item)) {
    const firstReply = children.findIndex(isComment)
    return [item, firstReply < 0 ? children.length : firstReply]
  }
  // A mirror may show the comments of another item, or those of a container that others have deleted. A shared list calls
  // itself what others like.
  const isOwn = (child: Item) => !isMirrorRoot(child) && !wouldShowToOthers(item, child)
  const container = isCommentContainer(item)
    ? item
    : (children.find(child => isCommentContainer(child) && isOwn(child)) ??
      item.createUnder([{ id: containerIdFor(item), nm: "", metadata: { layoutMode: "cmnt-c" } }], children.length)[0])
  if (!container) throw new Error(`No comments can be made below ${item.id}`)
  container.isExpanded = true
  return [container, 0]
}

/**
 * Follows from the item's own id. Two people may write its first comments before they hear of each other: the service
 * then makes one container, which takes both. `createUnder` chooses another id when this one is in use elsewhere. For a
 * private item others could take the id first, and get the comments.
 */
function containerIdFor(item: Item): string {
  const id = storedId(item.toDestination())
  if (id === "None" || !isInSharedSpace(item)) return generateGuid()
  return id.replace(/[0-9a-f]/g, digit => (15 - Number.parseInt(digit, 16)).toString(16))
}

const markAsComments: HookStep<"item:create-under"> = (request, next) => {
  if (!isCommentContainer(request.item)) return next(request)
  const newItems = request.newItems.map(source => {
    const record: NewItem = "identity" in source ? source.toJSON() : source
    return { ...record, metadata: { ...record.metadata, layoutMode: "cmnt" } }
  })
  return next({ ...request, newItems })
}

/**
 * Each item of a comment is changed only by the user who made it.
 *
 * Items become part of a comment and leave it by moves, while an item's decorators are fixed when it is made. So every
 * item has this one, and outside comments it passes everything on.
 */
class CommentDecorator implements ItemDecorator {
  static readonly lazy = true
  readonly featureId = "comment"

  constructor(public item: Item) {}

  static isIdle(item: Item, operation: string): boolean {
    return !(operation in CommentDecorator.prototype) || !isInComment(item)
  }

  get isCommentRoot(): boolean {
    return isComment(this.item)
  }

  isReadOnly(): boolean {
    return this.item.isReadOnly() || this.isOthersComment
  }

  /** Whatever command asks for it. Metadata that others need, such as what links here, are no part of the words. */
  applyLocalEdit(...edit: Parameters<Item["applyLocalEdit"]>): unknown {
    if (!this.isOthersComment) return this.item.applyLocalEdit(...edit)
    const [, , patches, inversePatches] = edit
    return patches?.length ? this.item.applyLocalEdit(null, null, patches, inversePatches) : undefined
  }

  canMoveTo(target?: Item): boolean {
    const isText = !this.isCommentRoot && isInComment(this.item)
    if (isText && (this.isReadOnly() || (target && isCommentContainer(target)))) return false
    return this.item.canMoveTo(target)
  }

  canMoveUnder(item: Item, isUndelete?: boolean): boolean {
    return !this.isOthersComment && this.item.canMoveUnder(item, isUndelete)
  }

  pasteUnder(references: Reference[], priority: number): boolean {
    return !this.isOthersComment && this.item.pasteUnder(references, priority)
  }

  createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[] {
    return isInComment(this.item) && !canComment(this.held) ? [] : this.item.createUnder(newItems, priority)
  }

  applyLocalDelete(): void {
    const parent = this.item.pa
    this.item.applyLocalDelete()
    if (!parent || !isEmptyCommentContainer(parent) || parent.isRoot) return
    // Others may have commented there, of which this page hasn't heard yet. Empty, it doesn't show.
    if (!isInSharedSpace(parent)) parent.applyLocalDelete()
  }

  shape(created: Item): void {
    const { item, held } = this
    const parent = created.toDestination().pa
    if (!isInComment(item)) {
      item.shape(created)
      return
    }
    // The page's "+" asks whatever row stands above the new item, which may be the last comment on something else.
    if (!parent || !(isInComment(parent) || isCommentContainer(parent))) return
    // A paragraph beside a comment would be no part of its text.
    const isBeside = this.isCommentRoot && parent === item.pa
    if (!this.isOthersComment && !isBeside) {
      item.shape(created)
      return
    }
    if (!isComment(created)) created.setMetadata(metadata => void (metadata.layoutMode = "cmnt"))
    if (!this.isOthersComment) return
    held.isExpanded = true
    const prefix = commentMentionPrefix(held)
    if (!created.name.includes(prefix)) created.applyLocalEdit(prefix + created.name)
    // The command that made the item goes on to put the caret before the mentions.
    queueMicrotask(() => hooks("comment:begun", created, undefined))
  }

  private get held(): Item {
    return this.item.identity.asHeld
  }

  private get isOthersComment(): boolean {
    return isByAnother(this.item) && isInComment(this.item)
  }
}
