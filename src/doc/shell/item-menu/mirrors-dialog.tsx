import { type ReactNode, useEffect, useMemo, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { Button } from "../../../org/kit/controls/button"
import { Icon } from "../../../org/kit/icons/icon"
import { DialogTitle, WHOLE_TITLE } from "../../../org/kit/layers/dialog-text"
import { cssClass } from "../../../org/kit/style/css-class"
import { ThemeProvider, useTheme } from "../../../org/kit/style/theme-context"
import type { Item } from "../../classes/item"
import { shownName } from "../../classes/shown-text"
import { navigate } from "../../commands/location"
import { Breadcrumbs, smallPath } from "../../ui/breadcrumbs"
import { changeOutline } from "../../undo/change-outline"

/** Lists all places where the item's content stands. */
export function showMirrorsDialog(item: Item): void {
  ioc("dialogs").show(<MirrorsDialog item={item.toDestination().toViewable()} />)
}

/** The source first, then its mirrors. */
export const withMirrors = (source: Item): Item[] => [source, ...ioc("mirrors-of")(source)]

const LONGEST_NAME = 15
const LINE_HEIGHT = 36
/** So many places are drawn together, once the first of them is about to show: an item may have thousands. */
const GROUP = 40

function MirrorsDialog({ item }: { item: Item }) {
  const theme = useTheme()
  // Some themes' header is dark, and its text would be lost on the dialog.
  const crumbTheme = useMemo(
    () => ({
      ...theme,
      headerTextColor: theme.gray3,
      headerBreadcrumbCurrentColor: theme.gray2,
      headerBreadcrumbHoverColor: theme.gray2,
      headerLightTextColor: theme.gray4,
    }),
    [theme],
  )
  const places = withMirrors(item)
  const deletable = places.filter(place => !place.projectReference.isInReadOnlyTree())
  const letters = [...shownName(item)]
  const name = letters.length > LONGEST_NAME ? `${letters.slice(0, LONGEST_NAME - 3).join("")}...` : letters.join("")
  const close = () => ioc("dialogs").hide()
  const drawPlace = (place: Item, index: number) => (
    <li
      key={place.id}
      className={cssClass({ padding: "0 12px", borderRadius: 6, background: index ? null : theme.gray7 })}
    >
      {index === 0 && (
        <div className={cssClass({ paddingTop: 8, marginBottom: -6, fontSize: 10, color: theme.gray3 })}>source</div>
      )}
      <div className={cssClass({ display: "flex", alignItems: "center", fontSize: 13, color: theme.gray3 })}>
        {index + 1}.
        <ThemeProvider value={crumbTheme}>
          <Breadcrumbs
            {...smallPath}
            currentItem={place}
            showHome={false}
            style={{ lineHeight: `${LINE_HEIGHT}px` }}
            onBreadcrumbClick={close}
          />
        </ThemeProvider>
      </div>
    </li>
  )

  return (
    <>
      <DialogTitle style={WHOLE_TITLE}>{`"${name}" has ${places.length} mirrors.`}</DialogTitle>
      <ol className={cssClass({ margin: "20px 0", padding: 0, listStyle: "none" })}>
        {Array.from({ length: Math.ceil(places.length / GROUP) }, (_, group) => {
          const first = group * GROUP
          const lines = places.slice(first, first + GROUP)
          return (
            <OnceNear key={first} height={lines.length * LINE_HEIGHT} isNear={first === 0}>
              {() => lines.map((place, index) => drawPlace(place, first + index))}
            </OnceNear>
          )
        })}
      </ol>
      {deletable.length > 0 && (
        <Button
          large
          type="button"
          onClick={() => {
            close()
            deleteAll(deletable)
          }}
        >
          <Icon icon="trash-alt" /> Delete all
        </Button>
      )}
    </>
  )
}

/** Lines of a list that are drawn only when the dialog has been scrolled to them. */
function OnceNear(props: { height: number; isNear: boolean; children: () => ReactNode }) {
  const [isNear, setNear] = useState(props.isNear)
  const gap = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (!gap.current) return
    const approach = new IntersectionObserver(
      entries => {
        if (!entries.some(entry => entry.isIntersecting)) return
        approach.disconnect()
        setNear(true)
      },
      { root: gap.current.closest("[role=dialog]"), rootMargin: "500px 0px" },
    )
    approach.observe(gap.current)
    return () => approach.disconnect()
  }, [])
  return isNear ? props.children() : <li ref={gap} aria-hidden style={{ height: props.height }} />
}

/** The source goes last: deleted before its mirrors, it would hand its content on to one of them. */
function deleteAll(places: Item[]): void {
  const hasMirrors = (item: Item) => Number(withMirrors(item).length > 1)
  changeOutline(() => {
    for (const item of places.toSorted((a, b) => hasMirrors(a) - hasMirrors(b))) {
      const tree = item.projectTree
      // It may have been deleted along with one before it.
      if (!tree?.isInTree(item)) continue
      if (item.isCurrentItem && item.parent) navigate(item.parent.projectReference, null, false)
      tree.applyLocalDelete(item)
    }
  })
}
