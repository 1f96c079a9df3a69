/*
 * Brings team spaces into the user interface: who may write, comment and follow there, the switch
 * in the share dialog, the prompt before a deletion and the look of mention inputs. Membership is
 * read from the registry, whose provider is handed out along with the one for the interface. The
 * steps are plugged in once, at registration, but ask for the feature flags each time they run. A
 * step either answers by itself or passes on with `next`, and the dialog for non-members only
 * informs: the steps that show it still pass on.
 */
import type { Provider } from "../../../metal/app"
import type { HookStep } from "../../../metal/keys"
import { hooks, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { cssClass } from "../../../org/kit/style/css-class"
import { putGlobalStyle } from "../../../org/kit/style/global-style"
import { watchRender } from "../../../org/state/render-watchers"
import type { Item } from "../../classes/item"
import { shownName } from "../../classes/shown-text"
import { showConfirmDialog } from "../../commands/items/confirm"
import { isFeatureOn } from "../../features/feature"
import { getMainProjectTree } from "../../lookups/open-trees"
import { isMember, isTeamSpace, teamSpaceOf, teamSpaceRegistryProvider } from "./registry"
import { TeamSpaceToggle } from "./toggle"

/** Shared items whose invited people form a team. */
const teamSpacesProvider: Provider = {
  name: "doc/plugins/team-spaces",
  provide: () => [teamSpaceRegistryProvider, uiProvider],
}

export default teamSpacesProvider

const isOn = () => isFeatureOn("team_spaces")

/** With updates switched on, everybody who has access may write, comment and follow. Without, only members may. */
const isForMembersOnly = () => isOn() && !isFeatureOn("update_notifications")

const uiProvider: Provider = {
  name: "doc/plugins/team-spaces/ui",

  register() {
    uiDecorators.decorate("sharing:title:after", (props, next) => {
      const { item, pieces } = props
      // An item without a project tree gets no switch. Neither does an admin who isn't a member of
      // the existing space, while an item that is no team space yet passes the last test.
      const mayDecide = isOn() && item.toDestination().projectTree?.isAdminAccess() && !isClosedSpace(item)
      return mayDecide ? next({ ...props, pieces: [...pieces, () => <TeamSpaceToggle item={item} />] }) : next()
    })
    hooks.middleware("dialog:on-delete", confirmDeletion)
    registerMembersOnlyRules()
    styleMentionInputs()
  },
}

/** A team space that the user doesn't belong to. */
const isClosedSpace = (item: Item) => isTeamSpace(item) && !isMember(item)

function registerMembersOnlyRules() {
  const isInOwnSpace = (item: Item) => {
    // The nearest space decides. In a space B that lies within a space A, a member of A alone gets
    // false. A mirror is judged by where its original lies.
    const space = teamSpaceOf(item.toDestination())
    return space !== undefined && isMember(space)
  }
  // The read-only step can only forbid: it answers true for a closed root, and else leaves the
  // answer to later steps. The steps for comments and updates replace the later answers altogether
  // while the rules are for members only, so an item outside all team spaces gets false.
  hooks.plug({
    "project-tree:is-readonly": ({ projectTree }, next) =>
      (isClosedSpace(projectTree.getRootProject()) && isForMembersOnly()) || next(),
    "item:can-comment": ({ item }, next) => (isForMembersOnly() ? isInOwnSpace(item) : next()),
    "item:can-have-updates": ({ item }, next) => (isForMembersOnly() ? isInOwnSpace(item) : next()),
    "item:classes"(row, next) {
      if (teamSpaceOf(row.item) && isForMembersOnly()) row.classes.push("team-space")
      return next(row)
    },
    "editor:key-down"({ editor }, next) {
      const space = isForMembersOnly() && editor.item && teamSpaceOf(editor.item)
      if (space && !isMember(space)) showNotAMemberDialog(space)
      return next()
    },
    "dialog:on-comment"({ item }, next) {
      if (!isForMembersOnly()) return next()
      const space = teamSpaceOf(item)
      // Outside a team space the chain ends here with true, and later steps don't run.
      if (!space) return true
      if (!isMember(space)) showNotAMemberDialog(space)
      return next()
    },
    "app:init"(_, next) {
      const root = getMainProjectTree().getRootProject()
      // Only at the start is the dialog a roadblock, and only the root of the main tree counts.
      if (isForMembersOnly() && isClosedSpace(root)) showNotAMemberDialog(root, true)
      return next()
    },
  })
}

function showNotAMemberDialog(space: Item, roadblock = false) {
  const name = `"${shownName(space)}"`
  const bodyText = (
    <>
      Please ask the person who shared this document with you to add you to the {name} team space. You will then get
      access to the document and advanced collaboration features, such as:
      <ul className={cssClass({ margin: "12px 0 0", paddingLeft: 24, listStyle: "disc" })}>
        <li>Deep conversations</li>
        <li>Mentions</li>
        <li>Activity history and updates</li>
      </ul>
    </>
  )
  const title = `Join the ${name} team space to access this document`
  showConfirmDialog({ title, bodyText, confirmButtonText: "OK", onConfirm() {} }, { roadblock })
  trackAppEvent("Team Space: not a member dialog shown")
}

const confirmDeletion: HookStep<"dialog:on-delete"> = (value, next) => {
  // `true` is what the dialog's button passes on below, so a confirmed deletion isn't asked about
  // again.
  if (value === true || !isOn()) return next()
  // A space also goes when something above it is deleted, so its ancestors are looked up in the
  // list as well.
  const isDeleted = (item: Item) => [item, ...item.getAncestors()].some(above => value.items.includes(above))
  // Every team space is a shared item, and those are few. Deleting a mirror or a followed list deletes none of them.
  const space = getMainProjectTree()
    .getSharedProjects()
    .findLast(item => isTeamSpace(item) && isDeleted(item))
  if (!space) return next()
  // Entries without a `user_id` don't count. With three entries, one of them without an id, the
  // dialog speaks of 2 + 1 = 3 members; without any sharing information, of 1.
  const joined = space.sharedInfo?.getEmailInfos().filter(({ user_id }) => user_id !== undefined) ?? []
  showConfirmDialog({
    title: "Are you sure?",
    bodyText: `you are deleting a team space containing ${joined.length + 1} members`,
    confirmButtonText: "Delete",
    // Until this runs, `next` hasn't been called, so cancelling leaves the later steps undone.
    onConfirm: () => next(true),
  })
}

/** Rows have the class `team-space` only while mentions are for members; else every mention input has the look. */
function styleMentionInputs() {
  watchRender(
    ({ sharing }) => {
      putGlobalStyle(".mention-input", { background: isForMembersOnly() ? "none" : sharing, borderRadius: 4 })
      // The longer selector outweighs the plain one, so rows of a team space keep the background
      // when the other rule says "none".
      putGlobalStyle(".team-space .mention-input", { background: sharing })
    },
    (_state, { sharing }) => [sharing, isForMembersOnly()],
  )
}
