/*
 * Builds the entries of the menu for one outline item and ties each of them to its command. The
 * exported function hands the drawing over to the decorators, and the drawing splits into a short
 * list for the document's root and a full one for other items. Small checks on read-only trees,
 * embedding and parents decide which entries appear, and they are made afresh at each drawing.
 * Detaching a mirror is the one command worked out here, because the caret has to be carried over
 * to the copy. The pointer's place passes from the press on the layout entry to its selection
 * through a variable of the module.
 */
import dayjs from "dayjs"
import { type CSSProperties, type ReactNode, useEffect } from "react"
import { editNote } from "../../../editor/content"
import type { SlotProps } from "../../../metal/keys"
import { ioc, uiDecorators } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon } from "../../../org/kit/icons/icon"
import { MenuSeparator } from "../../../org/kit/menus/menu-fillers"
import { MenuItem, type MenuItemProps } from "../../../org/kit/menus/menu-item"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { guides } from "../../../org/ports/guides"
import { updateState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { isTemplate } from "../../classes/templates"
import { getWrittenItem, holdsCaret, placeIn, putCaret } from "../../commands/caret"
import { toggleComplete } from "../../commands/completion"
import { collapseAllForItem, expandAllForItem } from "../../commands/expansion"
import { copyInternalLinkOf, copyMirrorCodeOf, deleteProjectsWithWarning, duplicate } from "../../commands/items"
import { navigate } from "../../commands/location"
import {
  SHORTCUT_ADD_NOTE,
  SHORTCUT_COMPLETE,
  SHORTCUT_COPY_INTERNAL_LINK,
  SHORTCUT_COPY_MIRROR,
  SHORTCUT_DELETE,
  SHORTCUT_DUPLICATE,
} from "../../commands/shortcuts"
import { isFeatureOn } from "../../features/feature"
import { type Row, rowToEdit } from "../../screen/rows"
import { formatDate } from "../../text/kinds/date-text"
import { changeOutline } from "../../undo/change-outline"
import { layoutOf, mayChangeLayout } from "../item-type-picker"
import { showMirrorsDialog, withMirrors } from "./mirrors-dialog"

type Props = SlotProps["item-menu:items"]

/**
 * The commands on one item. Menus call it rather than render it as a component: the arrow keys reach only entries that
 * are the menu's own children.
 */
export function ItemMenuItems(props: Props): ReactNode {
  return uiDecorators("item-menu:items", drawItems, props)
}

interface LayoutPickerEntryProps {
  item: Item
  onSelect?: () => void
  style?: CSSProperties
}

/** Where the pointer pressed the layout entry. The click that follows doesn't tell. */
let pressedAt: { top: number; left: number } | undefined

/** The entry that shows the item's layout and opens the picker. Like `ItemMenuItems`, it may be called. */
function LayoutPickerEntry({ item, onSelect, style }: LayoutPickerEntryProps): ReactNode {
  const open = () => {
    const entry = document.querySelector(".layoutPickerEntry")
    // Without an entry both default to 0, and the picker opens at the top left corner of what the
    // window shows.
    const { top = 0, left = 0 } = entry?.getBoundingClientRect() ?? {}
    // Both places are measured on the page: an entry 120 pixels below the window's top, on a page
    // scrolled by 300, gives 420. The hover test drops a press if the pointer has since left the
    // entry. When the keyboard selects the entry there is usually no press, and the entry's own
    // corner serves.
    const position = (entry?.matches(":hover") && pressedAt) || { top: top + scrollY, left: left + scrollX }
    // Otherwise a later selection by key, with the pointer resting on the entry, would open the
    // picker at the old place.
    pressedAt = undefined
    updateState({ itemTypePicker: { item, position } })
    onSelect?.()
  }
  return (
    <MenuItem
      {...layoutOf(item)}
      className="layoutPickerEntry"
      extra={<Icon icon="chevron-down" size="sm" />}
      style={style}
      onMouseDown={({ pageX, pageY }) => {
        pressedAt = { top: pageY, left: pageX }
      }}
      onSelect={open}
    />
  )
}

function drawItems(props: Props): ReactNode {
  return (
    <>
      <TrackShown />
      {props.item.isMainDocumentRoot ? rootItems(props.item) : commonItems(props)}
    </>
  )
}

function rootItems(root: Item): ReactNode {
  const share = ioc.maybe("share:dialog")
  // The label is also the condition: it is false for a root that is neither shared nor
  // administered by the user, and the entry stays away. A shared root reads "Share" even if it has
  // sharing info, since that case is tested first.
  const label = root.isSharedRoot ? "Share" : root.sharedInfo ? "Shared" : isShareAdmin(root) && "Share"
  return (
    <>
      {share && label && (
        <>
          <MenuItem icon="user-friends" label={label} onSelect={() => share.openForItem(root)} />
          <Separator />
        </>
      )}
      {foldingItems(root)}
    </>
  )
}

function commonItems({ item, hideItemMenu }: Props): ReactNode {
  const { isBacklinkRoot, parent } = item
  const isEmbedded = item.isEmbedded()
  // Two different rights: this one is about the item's own content and governs completing, notes
  // and templates. The parent's, below, is about the list the item stands in, which duplicating,
  // detaching and deleting change.
  const isReadOnly = showsReadOnly(item)
  // An embedded item can't be completed or given a note from here, even where its owner's tree may
  // be written.
  const isEditable = !isEmbedded && !isReadOnly
  const isParentReadOnly = hasReadOnlyParent(item)
  const canMirror = !isBacklinkRoot && item.isDisplayable()
  const share = ioc.maybe("share:dialog")
  const showExportDialog = ioc.maybe("export:dialog")

  // The row is looked up when the entry is selected, not when the menu is drawn. If the item has
  // no row by then, nothing happens.
  const onRow = (action: (row: Row) => void) => () => {
    const row = rowToEdit(item)
    if (row) action(row)
  }
  const complete = () => {
    void toggleComplete([item], false, false, true)
    guides.fireTrackerEvent("completed")
  }
  const detach = () => {
    hideItemMenu?.()
    detachMirror(item)
  }
  // An item that is a template already keeps its name, so the tag isn't added twice. Otherwise
  // "Weekly plan" becomes "Weekly plan #template".
  const makeTemplate = () =>
    changeOutline(() => isTemplate(item) || item.applyLocalEdit(`${item.name} #template`, null))

  // A condition that fails leaves nothing in the entry's place. Duplicate puts the copy directly
  // below the item: for one at priority 2, the copy goes to 3.
  return (
    <>
      {item.isMirror() && !item.isBacklink && <MirrorCount item={item} onSelect={() => showMirrorsDialog(item)} />}
      {mayChangeLayout(item) &&
        LayoutPickerEntry({ item, onSelect: () => trackAppEvent("Item: Item Type button clicked") })}
      {isEditable && mayChangeLayout(item) && <Separator />}
      {isEditable && !isBacklinkRoot && (
        <MenuItem
          icon="check"
          label={item.isCompleted ? "Uncomplete" : "Complete"}
          shortcut={SHORTCUT_COMPLETE}
          onSelect={complete}
        />
      )}
      {isEditable && (
        <MenuItem icon="pencil" label="Add note" shortcut={SHORTCUT_ADD_NOTE} onSelect={onRow(editNote)} />
      )}
      {uiDecorators("item:menu:elements", featureItems, { item, isReadOnly, elements: [] })}
      {parent && !isParentReadOnly && !isBacklinkRoot && (
        <MenuItem
          icon="copy"
          label="Duplicate"
          shortcut={SHORTCUT_DUPLICATE}
          onSelect={() => duplicate([item.projectReference], parent.projectReference, item.priority + 1)}
        />
      )}
      {canMirror && (
        <MenuItem
          icon="diamond"
          label="Mirror"
          clarifyingText="(Live copy)"
          shortcut={SHORTCUT_COPY_MIRROR}
          onSelect={() => copyMirrorCodeOf(item)}
        />
      )}
      {canMirror && item.isMirror() && !isParentReadOnly && !item.as && (
        <MenuItem icon="times" label="Detach Mirror" onSelect={detach} />
      )}
      <Separator />
      {share && (isEmbedded || item.sharedInfo || isShareAdmin(item)) && item.isDisplayable() && (
        <MenuItem
          icon="user-friends"
          label={isEmbedded ? "Embedded" : item.sharedInfo ? "Shared" : "Share"}
          onSelect={() => share.openForItem(item)}
        />
      )}
      {showExportDialog && (
        <MenuItem icon="file-export" label="Export" onSelect={() => showExportDialog([item.projectReference])} />
      )}
      <MenuItem
        icon="link"
        label="Copy internal link"
        shortcut={SHORTCUT_COPY_INTERNAL_LINK}
        onSelect={() => copyInternalLinkOf(item)}
      />
      {canMirror && !isReadOnly && isFeatureOn("templates") && (
        <MenuItem icon="puzzle-piece" label="Make template" onSelect={makeTemplate} />
      )}
      <Separator />
      {foldingItems(item)}
      {mayBeDeleted(item) && (
        <>
          <Separator />
          <MenuItem
            icon="trash-alt"
            label={isEmbedded ? "Remove" : "Delete"}
            shortcut={SHORTCUT_DELETE}
            onSelect={() => deleteProjectsWithWarning([item])}
          />
        </>
      )}
      <LastChanged item={item} />
    </>
  )
}

/** The copy has rows of its own: whoever was writing in the mirror goes on at the same place there. */
function detachMirror(item: Item) {
  // This and the caret's place are read before the change, while the mirror still stands in the
  // outline.
  const wasCurrent = item.isCurrentItem
  const written = holdsCaret(item) ? getWrittenItem() : undefined
  const place = placeIn(written)
  const way: number[] = []
  // Climbs from the item with the caret up to the mirror and notes the position at each level,
  // outermost first. With the caret in the second child of the mirror's first child, the way is
  // [0, 1]. With the caret in the mirror's own text it stays empty.
  for (let each = written; each && each.id !== item.id; each = each.parent!) way.unshift(each.priority)
  // In one step, for redo to lead there, too.
  changeOutline(() => {
    const detached = ioc("detach-mirror")(item)
    if (wasCurrent) navigate(detached.projectReference)
    let copy: Item | undefined = detached
    // Follows the same positions down the copy, so it relies on the copy's children standing in
    // the mirror's order. For [0, 1] it takes the first child, then that one's second. A missing
    // child ends the walk with undefined.
    for (const priority of way) copy = copy?.children[priority]
    if (place) putCaret(place, copy)
  })
}

/**
 * The label serves as the key, so the entries that features add to one item need different labels.
 * The list starts out empty, and then nothing is drawn.
 */
const featureItems = ({ elements }: SlotProps["item:menu:elements"]) => (
  <>
    {elements.map(({ icon, label, shortcut, action }) => (
      <MenuItem key={label} icon={icon} label={label} shortcut={shortcut} onSelect={() => action()} />
    ))}
  </>
)

/**
 * Called like a function by both lists, so that no component stands between the menu and these
 * entries.
 */
const foldingItems = (item: Item) => (
  <>
    <MenuItem icon="expand-alt" label="Expand all" onSelect={() => expandAllForItem(item)} />
    <MenuItem icon="compress-alt" label="Collapse all" onSelect={() => collapseAllForItem(item)} />
  </>
)

/** An embedded list stands in the user's own outline, but what it shows follows the rights that its owner gave. */
function showsReadOnly(item: Item): boolean {
  // The rights are those of the tree that the embedded item leads to. If there is no such tree,
  // the item itself is asked.
  const tree = item.isEmbedded() ? item.toDestination().projectTree : undefined
  return (tree ?? item).isReadOnly()
}

/**
 * For items at the top level, the root has a flag of its own about its children. An item without a
 * parent counts as not read-only here, which is why Duplicate tests for the parent separately.
 */
const hasReadOnlyParent = ({ parent }: Item) =>
  parent?.isMainDocumentRoot ? parent.childrenAreInReadOnlyTree : !!parent && showsReadOnly(parent)

/**
 * The parent's rights count, not the item's: a list that its owner shared for reading only passes
 * this check when it is embedded under a parent that the user may change.
 */
export const mayBeDeleted = (item: Item): boolean =>
  !item.isMainDocumentRoot && !hasReadOnlyParent(item) && item.isDeletable()

const isShareAdmin = (item: Item) => item.toDestination().projectTree?.isAdminAccess() ?? false

/** The touch layout's rows have borders of their own. */
const Separator = () => !platformFlags.mobileLayout && <MenuSeparator />

/**
 * A component of its own because it needs an effect. The functions that draw the entries are
 * called only while the menu is open, and a hook in them would change the order of their caller's
 * hooks.
 */
function TrackShown() {
  useEffect(() => trackAppEvent("Item menu: show pop-up"), [])
  return null
}

/** The band above a mirror's menu. It counts as an entry, so that the keyboard reaches its link. */
const MirrorCount = Object.assign(MirrorCountBand, { componentType: "menuItem" })

function MirrorCountBand({ item, isSelected, onSelect }: { item: Item } & MenuItemProps) {
  const theme = useTheme()
  // Just one of the band and the link gets the handler. A click on the link also reaches the band,
  // so with both the dialog would be opened twice.
  const { mobileLayout } = platformFlags
  // The number takes in the source, as the dialog's title does: a source with two mirrors reads 3.
  return (
    <div
      // The link is too small for a finger.
      onClick={mobileLayout ? onSelect : undefined}
      className={cssClass({
        flexShrink: 0,
        margin: mobileLayout ? 0 : "-12px 0 6px",
        padding: "6px 12px",
        borderBottom: `1px solid ${theme.menuSeparator}`,
        textAlign: "center",
        fontSize: 10,
        color: isSelected ? theme.menuSelectedTextColor : theme.gray2,
        background: isSelected ? theme.menuSelectedBackground : theme.gray7,
      })}
    >
      Node has {withMirrors(item.toDestination().toViewable()).length} mirrors.{" "}
      <a
        role="menuitem"
        style={{ textDecoration: "underline" }}
        onMouseDown={keepFocus}
        onClick={mobileLayout ? undefined : onSelect}
      >
        See them
      </a>
    </div>
  )
}

function LastChanged({ item }: { item: Item }) {
  const theme = useTheme()
  const date = item.lastModifiedDate
  // The separator goes as well, so that the menu doesn't end in a bare line.
  if (!date) return null
  return (
    <>
      <Separator />
      <div
        className={cssClass({
          flexShrink: 0,
          padding: platformFlags.mobileLayout ? 12 : "2px 12px 0",
          textAlign: "center",
          fontSize: platformFlags.mobileLayout ? 14 : 10,
          lineHeight: 1.4,
          color: theme.menuLightTextColor,
        })}
      >
        Last changed
        <br />
        {dateTimeText(date)}
      </div>
    </>
  )
}

/** The time alone when it is today's. */
function dateTimeText(date: Date): string {
  const format = ioc.maybe("dates:format")?.current(true) ?? "h:mma [on] ddd, MMM D, YYYY"
  // Cuts the time out of the format: "h:mma" from the default one. A format without a time gives
  // undefined, and the full format is then used for today as well.
  const timeFormat = /[hH]+:mm ?[aA]?/.exec(format)?.[0]
  // Calendar days are compared, not hours passed: a change at 23:50 is shown with its date at
  // 0:10.
  return formatDate(date, timeFormat && dayjs(date).isSame(dayjs(), "day") ? timeFormat : format)
}
