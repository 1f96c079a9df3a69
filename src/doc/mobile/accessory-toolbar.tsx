/*
 * Chooses what the bar above the keyboard holds for the item being edited. Suggestions for dates
 * or tags take the whole bar; otherwise the configuration lists control keys, and each key is
 * looked up first in the table of built-in controls and then among the registered services. The
 * small factories `move`, `typing` and `format` make most of the built-in controls. The controls
 * act on the item by its reference or on whatever content has the focus at the moment of the tap.
 */
import { type FunctionComponent, useState } from "react"
import { focusItemNameEnd } from "../../editor/caret"
import {
  blurFocusedContentOrInput,
  editNote,
  editsName,
  getCurrentlyFocusedContent,
  insertAccessoryText,
  toggleContentAttribute,
} from "../../editor/content"
import { TagAutocomplete } from "../../editor/extras/autocomplete"
import { DateAutocomplete, DateWordSuggestions } from "../../editor/extras/dates"
import type { ServiceKey } from "../../metal/keys"
import { appConfig, hooks, ioc } from "../../metal/registries"
import type { IconName } from "../../org/kit/icons/icon"
import { useAppStateSelector } from "../../org/state/react-bindings"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import { toggleComplete } from "../commands/completion"
import { getMoveInfoForIndent, getMoveInfoForOutdent, indentOrOutdent } from "../commands/items"
import { isFeatureOn } from "../features/feature"
import { getProject, rowOf } from "../screen/rows"
import { AttributeType } from "../text/attribute-registry"
import { AccessoryBar, AccessoryButton, AccessoryCell, DismissKeyboardCell } from "./accessory-bar"

interface AccessoryControlProps {
  reference: Reference
  /**
   * Lets a control replace the whole row by the list of date words, since that state lives in the
   * toolbar and not in the control.
   */
  handlers: { setShowDateListAutocomplete(isShown: boolean): void }
  /** Runs the hook "mobile-controls:tap" for the control. */
  onClick(): void
}

type Control = FunctionComponent<AccessoryControlProps>

declare module "../../metal/keys" {
  interface HookValues {
    "mobile-controls:tap": { controlKey: string }
  }
}

/** The controls above the keyboard while an item is edited, or in their place what is suggested for the typed word. */
export function AccessoryToolbar({ item: reference }: { item: Reference }) {
  const [showsDateList, setShowDateListAutocomplete] = useState(false)
  const offersTags = useAppStateSelector(state => Boolean(state?.tagAutocomplete))
  const offersDate = useAppStateSelector(state => Boolean(state?.dateAutocompleteValue))
  const item = reference.getItem()
  // Stands after the hooks, which React needs to be called in the same order on every render. A
  // read-only item gets no bar, except for the main document's root and an added subtree's
  // placeholder.
  if (!item || (item.isReadOnly() && !item.isMainDocumentRoot && !item.isAddedSubtreePlaceholder())) return null

  const drawControl = (key: string) => {
    if (key === "dismiss-keyboard") return <DismissKeyboardCell key={key} />
    // The table wins over a service of the same key. A key that neither of them knows yields an
    // empty cell, which hides itself, so an unknown key in the configuration does no harm.
    const Control =
      accessoryControls[key] ?? (ioc.maybe(`mobile-accessory:${key}` as ServiceKey) as Control | undefined)
    const tap = () => hooks("mobile-controls:tap", { controlKey: key }, undefined)
    return (
      <AccessoryCell key={key}>
        {Control && <Control reference={reference} handlers={{ setShowDateListAutocomplete }} onClick={tap} />}
      </AccessoryCell>
    )
  }
  const drawContent = () => {
    // The order decides when several apply: the list that the user opened by the date button comes
    // before tags, tags before a typed date, and the configured controls come last. Closing the
    // list brings back whichever of the others applies then.
    if (showsDateList) return <DateWordSuggestions onClose={() => setShowDateListAutocomplete(false)} />
    if (offersTags) return <TagAutocomplete visible />
    return offersDate ? <DateAutocomplete /> : appConfig("mobile-accessory:controls", []).map(drawControl)
  }
  return <AccessoryBar>{drawContent()}</AccessoryBar>
}

const move =
  (direction: "indent" | "outdent", label: string, icon: IconName): Control =>
  ({ reference }) => {
    // Looked up on each render, so the button is disabled as soon as the item has no place to move
    // to in that direction.
    const item = reference.getItem()
    const isPossible = item && (direction === "indent" ? getMoveInfoForIndent : getMoveInfoForOutdent)(item)
    const onClick = () => item && indentOrOutdent([item], direction)
    return <AccessoryButton label={label} icon={icon} disabled={!isPossible} onClick={onClick} />
  }

/**
 * Without an icon the text is its own face: "[[" is both what the button shows and what it
 * inserts, while "#" is drawn as the hashtag icon.
 */
const typing =
  (text: string, label: string, icon?: IconName): Control =>
  () => (
    <AccessoryButton label={label} icon={icon} onClick={() => insertAccessoryText(text)}>
      {!icon && text}
    </AccessoryButton>
  )

const format =
  (name: string, icon: IconName): Control =>
  () => {
    const toggle = () => {
      // Asked for at the tap and not while drawing, because the focus can move between name and
      // note without this control being drawn again. `name` must be a key of AttributeType; it
      // serves as the button's label as well.
      const content = getCurrentlyFocusedContent()
      if (content) toggleContentAttribute(content, AttributeType[name]!)
    }
    return <AccessoryButton label={name} icon={icon} pack="fas" onClick={toggle} />
  }

/** By their keys in the configuration. A feature adds its own as the service "mobile-accessory:<key>". */
const accessoryControls: Record<string, Control> = {
  outdent: move("outdent", "Outdent", "arrow-to-left"),
  indent: move("indent", "Indent", "arrow-to-right"),
  complete: ({ reference }) => (
    <AccessoryButton label="Complete" icon="check" onClick={() => reference.forItem(complete)} />
  ),
  note: () => <AccessoryButton label="Note" icon="pencil" onClick={toggleNote} />,
  "hash-tag": typing("#", "Tag", "hashtag"),
  "format-bold": format("Bold", "bold"),
  "format-italic": format("Italic", "italic"),
  "format-underline": format("Underline", "underline"),
  // With the feature off this gives false, which React draws as nothing, so the cell collapses.
  dates: ({ handlers }) =>
    isFeatureOn("dates") && (
      <AccessoryButton label="Date" icon="calendar-alt" onClick={() => handlers.setShowDateListAutocomplete(true)} />
    ),
  "inline-link": typing("[[", "Link to an item"),
  "inline-mirror": typing("((", "Mirror an item"),
}

const FLASH = 250

/**
 * The edit is ended before the item changes. The row is looked up once the toggle has been started
 * and may not be there, hence the optional calls; otherwise it carries the class "tapped" for 250
 * ms as a flash.
 */
function complete(item: Item) {
  blurFocusedContentOrInput()
  void toggleComplete([item])
  const row = rowOf(item)
  row?.classList.add("tapped")
  setTimeout(() => row?.classList.remove("tapped"), FLASH)
}

/**
 * Goes back and forth: from the name into the note, and from the note to the end of the name. It
 * does nothing when no content has the focus.
 */
function toggleNote() {
  const content = getCurrentlyFocusedContent()
  if (!content) return
  if (editsName(content)) editNote(content)
  else focusItemNameEnd(getProject(content))
}
