import { keepWriting } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { view } from "../../../org/ports/view"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import type { Item } from "../../classes/item"
import { addChild } from "../../commands/items"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { perLook } from "./per-look"

const buttonClass = perLook(theme =>
  cssClass({
    all: "unset",
    display: "block",
    boxSizing: "border-box",
    width: 20,
    height: 20,
    marginTop: 6.5,
    ...(platformFlags.mobileLayout && {
      width: 42,
      height: 42,
      marginTop: 0,
      marginLeft: -11,
      svg: { width: 42, height: 42 },
    }),
    opacity: 0.5,
    color: theme.pageControlsColor,
    cursor: "pointer",
    circle: { fill: theme.pageControlsActiveBackground, opacity: 0 },
    "&:hover": { opacity: 0.7, circle: { opacity: 1 } },
    "&:focus-visible": { opacity: 1, circle: { opacity: 1 } },
    "&:active": { opacity: 1 },
    "@media print": { display: "none" },
  }),
)

const plusIcon = (
  <svg viewBox="0 0 20 20" width="20" height="20" aria-hidden>
    <circle cx="10.5" cy="10.5" r="9" />
    <path d="M6 10.5h9M10.5 6v9" stroke="currentColor" strokeWidth="1" fill="none" />
  </svg>
)

/** The "+" below the zoomed item's children. */
export function AddChildButton({ item }: { item: Item }) {
  const theme = useTheme()
  const font = useFont()
  const isSearching = useAppStateSelector(state => Boolean(state?.searchQuery))
  if (isSearching || item.childrenAreInReadOnlyTree) return null
  return (
    <button
      type="button"
      className={`addChildButton ${buttonClass(theme, font)}`}
      aria-label="Add an item"
      // It stands before all other buttons. Whoever has no pointer adds items by Enter.
      tabIndex={-1}
      onMouseDown={keepWriting}
      onClick={event => void expandAndAddChild(event.currentTarget)}
    >
      {plusIcon}
    </button>
  )
}

/** Makes a child of the row's item, at the end unless told otherwise. It takes its form from the item above. */
export async function expandAndAddChild(element: Element, position?: number): Promise<Item | undefined> {
  const reference = getProjectReferenceFromElement(element)
  const item = reference.getItem()
  if (!item) return undefined
  // Before the wait, in which a second click may come.
  ignoreSecondClick()
  const unlessActed = view.beforeWait()
  if (!item.isExpanded && !item.isCurrentItem) await ioc("ui:item:expand")(item).performWithAnimation()
  let created: Item | undefined
  // If the user has begun to write elsewhere meanwhile, no row is added either.
  unlessActed(() => {
    changeOutline(() => {
      created = addChild(reference, position ?? reference.getChildren().length)?.getItem()
      if (created) created.previousVisibleItem?.shape(created)
    })
  }, true)
  return created
}
