/*
 * Replaces the component that draws an item's name with one that adds a line of breadcrumbs to the
 * original. A middleware on the name hook decides for each item, and where it declines, the next
 * handler's choice stands. The replacement passes its props on unchanged to the usual editable
 * name, then draws the path of the item that `toDestination()` yields.
 */
import type { Provider } from "../../../metal/app"
import { hooks, ioc } from "../../../metal/registries"
import { cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import type { Item } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { isFeatureOn } from "../../features/feature"
import { Breadcrumbs, smallPath, useNamesAbove } from "../../ui/breadcrumbs"
import { ItemContentEditable, type ItemContentEditableProps } from "../../ui/item/content/content-editable"

/** A line below a mirror's name says where the original lives. */
const mirrorBreadcrumbsProvider: Provider = {
  name: "doc/plugins/mirror-breadcrumbs",

  register() {
    hooks.middleware("item:name-component", (item, next) => (showsOrigin(item) ? MirrorName : next()))
  },
}

export default mirrorBreadcrumbsProvider

const LINE_HEIGHT = 24

/**
 * The order counts: the metadata service is asked only about items that `isMirror` has already
 * accepted, and the feature switch is read last.
 */
const showsOrigin = (item: Item) =>
  isMirror(item) && ioc("mirror-metadata")(item).isMirrorRoot && !item.isBacklink && isFeatureOn("mirror_breadcrumbs")

function MirrorName(props: ItemContentEditableProps) {
  return (
    <>
      <ItemContentEditable {...props} />
      <Origin original={props.item.toDestination()} />
    </>
  )
}

/**
 * All hooks run before the early return, because React needs the same hooks in the same order at
 * each render, also when there is nothing to draw.
 */
function Origin({ original }: { original: Item }) {
  const theme = useTheme()
  const font = useFont()
  useNamesAbove(original)
  const look = cssClass({
    display: "flex",
    flexBasis: "100%",
    minWidth: 0,
    color: theme.headerTextColor,
    fontFamily: font.fontFamily,
    fontSize: font.uiFontSize,
    fontWeight: "normal",
    lineHeight: `${LINE_HEIGHT}px`,
  })
  // Of an original at the top of the outline the path is the home crumb alone.
  const isAtTop = original.parent?.isMainDocumentRoot === true
  // An original without a parent has no path to show.
  if (!original.parent || isMirror(original)) return null
  return (
    <div className={`mirrorOrigin belowName ${look}`}>
      {"Mirrored\u00a0from:\u00a0\u00a0"}
      <Breadcrumbs
        {...smallPath}
        currentItem={original}
        hideCurrent
        showHome={isAtTop}
        style={{ height: LINE_HEIGHT, lineHeight: `${LINE_HEIGHT}px`, marginLeft: -12 }}
      />
    </div>
  )
}
