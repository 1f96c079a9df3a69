import { type ReactNode, type RefObject, useLayoutEffect, useRef } from "react"
import { flushSync } from "react-dom"
import { hooks, reactor, uiDecorators } from "../../../metal/registries"
import { drawPieces } from "../../../org/errors/draw-pieces"
import { ErrorBoundary } from "../../../org/errors/error-boundary"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { search } from "../../../org/ports/search"
import { noteInState } from "../../../org/state/store"
import { isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { hasVisibleChildren } from "../../classes/item-visibility"
import { treeOnRow } from "../../lookups/item-rows"
import type { Row } from "../../screen/rows"
import { drawBullet } from "./bullet"
import { ItemContentEditable } from "./content/content-editable"
import { drawExpandButton } from "./expand-button"
import { layoutClasses } from "./item-styles"
import type { ItemRowProps, RowAppState } from "./layout-props"
import { Note } from "./note"
import { isPrivateMirror, PrivateMirrorNotice } from "./private-mirror-notice"
import { isMainTreeRoot, rowClasses, withClasses } from "./row-classes"
import type { NameComponent } from "./row-hooks"
import { placesControls, rowPartClasses } from "./row-styles"

const nameContentText = (item: Item) => item.nameContentText

/**
 * One item on the page. The row is also how the rest of the system finds the item: by its attributes, its classes and
 * its children `.name`, `.notes` and `.children`.
 *
 * Pages have thousands of rows, and each component and hook in here is paid for by every one: parts without a state of
 * their own are plain functions.
 */
export function ItemRow(props: ItemRowProps) {
  const { item, version, appState, isRoot = false, isMainContainer = false } = props
  const theme = useTheme()
  const font = useFont()
  const redraw = useRedraw()
  const row = (useRef<RowLife>(null).current ??= new RowLife(props, redraw))
  row.props = props
  const { focused } = row
  const hasNote = item.note !== ""
  row.hasNoteElement ||= hasNote

  useLayoutEffect(() => {
    item.inDom = true
    hooks("item:mount", item, undefined)
    return () => {
      item.inDom = false
      // On a touch screen the item's row may be about to come back in the page that slides in.
      if (platformFlags.mobileLayout) setTimeout(() => item.inDom || hooks("item:unmount", item, undefined))
      else hooks("item:unmount", item, undefined)
    }
  }, [item])
  hooks("item:render", item, undefined)

  const layout = layoutClasses(props, theme, font)
  const parts = rowPartClasses(theme, font)
  const hasChildrenToShow = hasVisibleChildren(item)
  const marks = appState.searchQuery ? search.getAdditionalClasses(item) : undefined
  const className = rowClasses(props, { hasChildrenToShow, isNoted: hasNote || focused === "note" }, layout.item)
  const editable = !pageGlobals.READ_ONLY_MAIN_TREE
  const isNameless = isMainTreeRoot(props)
  const nameClass = withClasses(`name ${isNameless ? parts.nameless : isMainContainer ? parts.title : parts.name}`, [
    layout.nameContainer,
    focused === "name" && NAME_FOCUSED,
    marks?.name,
    ...reactor.fire("ItemRender", "nameClasses", { item, classes: [] }).classes,
  ])
  const showHalo = hasChildrenToShow && (!item.isVisuallyExpanded || item.isHalfExpanded)
  const Name = nameComponentOf(item)
  row.placeholder = placeholderOf(props)

  return (
    <div
      ref={row.ref}
      className={marks ? `${className} ${marks.project}` : className}
      {...{ projectid: item.id }}
      data-tid={treeOnRow(item)}
      onScroll={props.onScroll}
    >
      {props.renderBeforeName}
      {uiDecorators("item:name:before", drawPieces, { item, pieces: [] })}
      <div className={nameClass} tabIndex={-1}>
        {!isRoot && hasChildrenToShow && drawExpandButton(showsAllArrows(appState), theme, font)}
        {!isRoot && drawBullet(item, showHalo, placesControls(className) || placesControls(nameClass), theme, font)}
        {prefix(item)}
        <Name
          item={item}
          version={item.ownVersion}
          getContentText={nameContentText}
          editable={editable && !isNameless}
          search={appState.searchQuery}
          className={layout.nameContent}
          placeholder={row.placeholder}
          label={isMainContainer ? "Title" : undefined}
          onFocus={row.onNameFocus}
          onBlur={row.onBlur}
        />
        {uiDecorators("item:name:after", drawPieces, { item, pieces: [], containerRef: row.element })}
        {nothingIfEmpty(reactor.fire("ItemRender", "self", { item, slots: { after: [] } }).slots.after)}
        {props.renderAfterName}
      </div>
      {row.hasNoteElement && (
        <Note
          item={item}
          version={item.ownVersion}
          editable={editable}
          search={appState.searchQuery}
          className={withClasses(isRoot ? parts.titleNote : parts.note, [layout.noteContainer, marks?.note])}
          isFocused={focused === "note"}
          onFocus={row.onNoteFocus}
          onBlur={row.onBlur}
        />
      )}
      {isPrivateMirror(item) && <PrivateMirrorNotice item={item} version={version} />}
      {props.drawList?.(theme, font)}
      {props.children}
      {Boolean(item.archived_count) && (isRoot || item.isVisuallyExpanded) && (
        <div className={parts.notLoaded}>Note: {item.archived_count} nodes not loaded to improve performance</div>
      )}
    </div>
  )
}

type Field = "name" | "note"

const NAME_FOCUSED = "name--focused"

/** What stays the same from one drawing of a row to the next. */
class RowLife {
  readonly element: RefObject<HTMLDivElement | null> = { current: null }
  focused: Field | undefined
  /** A note that was there once stays in the row: it may be where the caret is. */
  hasNoteElement = false
  placeholder: string | null = null

  constructor(
    public props: ItemRowProps,
    private readonly redraw: () => void,
  ) {}

  readonly ref = (element: (Row & HTMLDivElement) | null) => {
    this.element.current = element
    if (element) element.life = this
    if (this.props.containerRef) this.props.containerRef.current = element
  }

  readonly onNameFocus = () => this.focus("name")
  readonly onNoteFocus = () => this.focus("note")

  readonly onBlur = () => {
    this.setFocused(undefined)
    this.props.onContentBlur?.()
  }

  drawNote(): void {
    this.hasNoteElement = true
    flushSync(this.redraw)
  }

  /** An empty name may show a hint while it has the caret. Looks later, as the caller may still move that. */
  checkHint(): void {
    if (this.props.item.name !== "") return
    const check = () => this.element.current && placeholderOf(this.props) !== this.placeholder && this.redraw()
    // The page's first click gives it a caret only after the focus.
    if (getSelection()?.rangeCount) queueMicrotask(check)
    else requestAnimationFrame(check)
  }

  private focus(field: Field) {
    this.setFocused(field)
    this.props.onContentFocus?.()
    noteInState({ mostRecentlyFocusedItem: this.props.item })
  }

  /** The caret walks through names all the time, and for them only one class changes. */
  private setFocused(field: Field | undefined) {
    if (field === "note" || this.focused === "note") this.redraw()
    else this.checkHint()
    this.focused = field
    this.element.current?.querySelector(":scope > .name")?.classList.toggle(NAME_FOCUSED, field === "name")
  }
}

const placeholderOf = ({ item, isMainContainer }: ItemRowProps) =>
  uiDecorators("item:placeholder", isMainContainer ? untitled : null, item) as string | null
const untitled = () => "Untitled"
/** React keeps a record even of an empty list. */
const nothingIfEmpty = (nodes: ReactNode[]) => (nodes.length ? <ErrorBoundary>{nodes}</ErrorBoundary> : null)

const showsAllArrows = ({ settings }: RowAppState) =>
  Boolean(settings.features.always_visible_controls) || pageGlobals.IS_GUIDE_MODE || !isLoggedIn()

function prefix(item: Item) {
  const content = uiDecorators("item:prefix", null, { item })
  return content ? (
    <ErrorBoundary retryFor={item.version}>
      <div className="prefix">{content}</div>
    </ErrorBoundary>
  ) : null
}

const editableName = () => ItemContentEditable as NameComponent
/** One wrapper for each component: a new one would make React drop the element that has the caret. */
const guarded = new WeakMap<NameComponent, NameComponent>()

/** The component that shows an item's name. Where a feature's own one fails, the editable text stands in. */
function nameComponentOf(item: Item): NameComponent {
  const Name = hooks("item:name-component", item, editableName)
  if (Name === editableName()) return Name
  let Guarded = guarded.get(Name)
  if (!Guarded) {
    Guarded = props => (
      <ErrorBoundary fallback={() => <ItemContentEditable {...props} />} retryFor={props.version}>
        <Name {...props} />
      </ErrorBoundary>
    )
    guarded.set(Name, Guarded)
  }
  return Guarded
}
