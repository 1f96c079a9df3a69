import { memo, type Ref, useLayoutEffect, useRef, useState } from "react"
import { hooks, reactor, uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { pageGlobals } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { updateStateAsync } from "../../../org/state/store"
import { isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { hasVisibleChildren } from "../../classes/item-visibility"
import { Bullet } from "./bullet"
import { ItemContentEditable } from "./content/content-editable"
import { ExpandButton } from "./expand-button"
import { HoverButtons } from "./hover-buttons"
import { type StyleContext, styleClass } from "./item-styles"
import type { ItemRowProps } from "./layout-props"
import { Note } from "./note"
import { isPrivateMirror, PrivateMirrorNotice } from "./private-mirror-notice"
import { isMainTreeRoot, rowClasses } from "./row-classes"
import type { NameComponent } from "./row-hooks"
import { rowPartClasses } from "./row-styles"

const nameContentText = (item: Item) => item.nameContentText

/**
 * One item on the page. The row is also how the rest of the system finds the item: by its attributes, its classes and
 * its children `.name`, `.notes` and `.children`.
 *
 * It draws again only when a property changes; a changed item comes with another `version`.
 */
export const ItemRow = memo(function Row(props: ItemRowProps) {
  const { item, version, appState, isRoot = false, isMainContainer = false, styles, itemTypeContext } = props
  const theme = useTheme()
  const font = useFont()
  const element = useRef<HTMLDivElement>(null)
  const [nameFocused, setNameFocused] = useState(false)
  const [noteFocused, setNoteFocused] = useState(false)
  const hasNote = item.note !== ""
  // A note that was there once stays in the row: it may be where the caret is.
  const noteShown = useRef(false)
  noteShown.current ||= hasNote || nameFocused || noteFocused

  useLayoutEffect(() => {
    item.inDom = true
    hooks("item:mount", item, undefined)
    return () => {
      item.inDom = false
      hooks("item:unmount", item, undefined)
    }
  }, [item])
  hooks("item:render", item, undefined)

  const context: StyleContext = {
    theme,
    font,
    zoomDepth: props.depth,
    contextDepth: itemTypeContext.depth,
    itemType: itemTypeContext.itemType,
  }
  const hasChildrenToShow = hasVisibleChildren(item)
  const isOpen = isRoot || item.isVisuallyExpanded
  const marks = appState.searchQuery ? search.getAdditionalClasses(item) : undefined
  const className = rowClasses(props, { hasChildrenToShow, noteFocused }, styleClass(styles, "item", context))
  const treeId = item.projectTree?.isMainProjectTree === false ? item.projectTree.treeId : undefined
  const editable = !pageGlobals.READ_ONLY_MAIN_TREE
  const parts = rowPartClasses(theme, font)
  const isNameless = isMainTreeRoot(props)
  const nameClass = isNameless ? parts.nameless : isMainContainer ? parts.title : parts.name
  const Name: NameComponent = hooks("item:name-component", item, () => ItemContentEditable as NameComponent)

  const latest = useRef(props)
  latest.current = props
  const focused = () => {
    latest.current.onContentFocus?.()
    void updateStateAsync({ mostRecentlyFocusedItem: latest.current.item })
  }
  // Always the same functions: the text isn't drawn again when only its row is.
  const [nameEvents] = useState(() => ({
    onFocus() {
      setNameFocused(true)
      focused()
    },
    onBlur() {
      setNameFocused(false)
      latest.current.onContentBlur?.()
    },
  }))

  return (
    <div
      ref={mergeRefs(element, props.containerRef)}
      className={marks ? `${className} ${marks.project}` : className}
      {...{ projectid: item.id }}
      data-tid={treeId}
      onScroll={props.onScroll}
    >
      {props.renderBeforeName}
      {uiDecorators("item:name:before", drawPieces, { item, pieces: [] })}
      <div
        className={[
          "name",
          nameClass,
          styleClass(styles, "nameContainer", context),
          nameFocused && "name--focused",
          marks?.name,
          ...reactor.fire("ItemRender", "nameClasses", { item, classes: [] }).classes,
        ]
          .filter(Boolean)
          .join(" ")}
        tabIndex={-1}
      >
        {!isRoot && (
          <Bullet
            item={item}
            version={version}
            showHalo={hasChildrenToShow && (!item.isVisuallyExpanded || item.isHalfExpanded)}
          />
        )}
        {prefix(item)}
        <Name
          item={item}
          version={version}
          getContentText={nameContentText}
          editable={editable && !isNameless}
          search={appState.searchQuery}
          className={styleClass(styles, "nameContent", context)}
          placeholder={uiDecorators("item:placeholder", () => (isMainContainer ? "Untitled" : null), item) as string}
          {...nameEvents}
        />
        <HoverButtons item={item} />
        {uiDecorators("item:name:after", drawPieces, { item, pieces: [], containerRef: element })}
        {reactor.fire("ItemRender", "self", { item, slots: { after: [] } }).slots.after}
        {!isRoot && (
          <ExpandButton
            alwaysShow={
              Boolean(appState.settings.features.always_visible_controls) || pageGlobals.IS_GUIDE_MODE || !isLoggedIn()
            }
            hasChildrenToShow={hasChildrenToShow}
          />
        )}
        {props.renderAfterName}
      </div>
      {noteShown.current && (
        <Note
          item={item}
          version={version}
          editable={editable}
          search={appState.searchQuery}
          className={[
            isMainContainer ? parts.titleNote : parts.note,
            styleClass(styles, "noteContainer", context),
            marks?.note,
          ]
            .filter(Boolean)
            .join(" ")}
          onFocus={() => {
            setNoteFocused(true)
            focused()
          }}
          onBlur={() => {
            setNoteFocused(false)
            props.onContentBlur?.()
          }}
        />
      )}
      {isPrivateMirror(item) && <PrivateMirrorNotice item={item} version={version} />}
      {props.children}
      {isOpen && Boolean(item.archived_count) && (
        <div className={parts.notLoaded}>Note: {item.archived_count} nodes not loaded to improve performance</div>
      )}
    </div>
  )
})

function prefix(item: Item) {
  const content = uiDecorators("item:prefix", null, { item })
  return content ? <div className="prefix">{content}</div> : null
}

function mergeRefs<T>(own: { current: T | null }, other: Ref<T> | undefined) {
  if (!other) return own
  return (value: T | null) => {
    own.current = value
    if (typeof other === "function") other(value)
    else other.current = value
  }
}
