/*
 * Draws the list of deleted items out of an observable store and turns clicks into calls on that
 * store or on single items. Those calls change the contents or a status, and the observer
 * components that read them draw again, so no result is handed back to the view. Only the number
 * of rows to show and whether a question is open are kept here. Nothing here starts the first
 * load: whoever shows the dialog has to call loadInitial.
 */
import { observer } from "mobx-react-lite"
import { Fragment, type PropsWithChildren, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react"
import { ioc } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon } from "../../../org/kit/icons/icon"
import { DialogParagraph, DialogTitle } from "../../../org/kit/layers/dialog-text"
import { announce } from "../../../org/kit/menus/announce"
import { MenuButton } from "../../../org/kit/menus/menu-button"
import { Spinner } from "../../../org/kit/primitives/spinner"
import { COLOR_RED, COLOR_RED_DARK } from "../../../org/kit/style/colors"
import { cssClass } from "../../../org/kit/style/css-class"
import { focusRing } from "../../../org/kit/style/focus-ring"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { pageGlobals } from "../../../org/platform/page-globals"
import { plainText } from "../../../org/text/plain-text"
import { ServerUrl } from "../../../org/util/server-url"
import { navigate } from "../../commands/location"
import { findProjectReferenceByProjectIdGlobally } from "../../lookups/find-items"
import { type TrashItem, TrashItemStatus, TrashLoadState, type TrashStore } from "./trash-store"

/** Drawing ten thousand rows takes most of a minute. */
const mostAtOnce = 1000

/**
 * Reads contents and status while drawing, which is what subscribes it to them. The store replaces
 * the contents array instead of changing it in place, and that replacement triggers the new
 * drawing.
 */
export const TrashDialog = observer(function Trash({ store }: { store: TrashStore }) {
  const theme = useTheme()
  const { contents, status } = store
  // The status returns to Loading with each further load. "Your trash is empty" therefore needs
  // Loaded as well as an empty list, or it would show before the first reply and after a failed
  // one.
  const isLoaded = status === TrashLoadState.Loaded
  // Grows by a thousand per click. With 1003 items, 1000 rows and the button are drawn; one click
  // raises the limit to 2000, all rows appear and the button goes.
  const [most, setMost] = useState(mostAtOnce)
  return (
    <>
      <DialogTitle>Trash</DialogTitle>
      {/* Also while older weeks load: the rows must not jump under the pointer. */}
      {(isLoaded || contents.length > 0) && (
        <DialogParagraph style={{ fontSize: 12, color: theme.gray3, marginRight: 40 }}>
          Note: Recently deleted items may take some time to appear. They must first synchronize with our servers.
        </DialogParagraph>
      )}
      <ul className={cssClass({ margin: 0, padding: 0, listStyle: "none" })}>
        {contents.slice(0, most).map(item => (
          <TrashRow key={item.data.projectid} item={item} />
        ))}
      </ul>
      {contents.length > most && (
        <button type="button" className={link} style={{ marginTop: 8 }} onClick={() => setMost(most + mostAtOnce)}>
          Show more of {contents.length} items
        </button>
      )}
      {isLoaded && contents.length === 0 && (
        <div className={cssClass({ ...box, padding: 32, textAlign: "center", background: theme.gray7 })}>
          <Icon icon="trash-alt" /> Your trash is empty <Icon icon="trash-alt" />
        </div>
      )}
      <div
        className={cssClass({
          display: "flex",
          alignItems: "center",
          justifyContent: "space-between",
          gap: 16,
          marginTop: 16,
          fontSize: 13,
          lineHeight: "20px",
          color: theme.gray3,
        })}
      >
        <LoadState store={store} />
        {contents.length > 0 && (
          <Question
            label="Empty Trash"
            button={
              <Button large type="button" loading={store.isEmptying} style={{ whiteSpace: "nowrap" }}>
                Empty Trash
              </Button>
            }
            answer="Yes, delete everything"
            onConfirm={() => void store.empty()}
          >
            This will permanently delete everything you've ever deleted. There will be no way to get this information
            back. <b>Are you 100% sure you want to delete everything?</b>
          </Question>
        )}
      </div>
    </>
  )
})

/**
 * Spread first where it is used, so that later properties win: the note about a slow restore sets
 * fontSize 12 over the 14 given here.
 */
const box = { margin: "8px 0 0", borderRadius: 6, fontSize: 14 }
const link = cssClass({
  padding: 0,
  border: "none",
  background: "none",
  font: "inherit",
  color: "inherit",
  textDecoration: "underline",
  cursor: "pointer",
  ...focusRing,
})

/**
 * The spinner and the error take the place of "Load more", so it can be clicked only after a load
 * that succeeded. After an error the way on is to open the trash again, which runs loadInitial.
 */
const LoadState = observer(function State({ store }: { store: TrashStore }) {
  if (store.status === TrashLoadState.Loading) return <Spinner />
  if (store.status === TrashLoadState.Error) {
    const { SUPPORT_EMAIL } = pageGlobals
    return (
      <span role="alert">
        Sorry, we seem to be having technical difficulties. The trash needs a connection to our servers: please check
        yours and open it again.
        {SUPPORT_EMAIL && (
          <>
            {" "}
            If this problem persists, please contact{" "}
            <a className={link} href={`mailto:${SUPPORT_EMAIL}`}>
              {SUPPORT_EMAIL}
            </a>
          </>
        )}
      </span>
    )
  }
  return (
    <span>
      {store.loadedSinceMessage()}{" "}
      {!store.isAllHistoryLoaded() && (
        <button type="button" className={link} onClick={() => void store.loadMore()}>
          Load more
        </button>
      )}
    </span>
  )
})

const SHORT_NAME = 20

/**
 * Style elements are cut out with their content before the conversion. One that is never closed
 * takes the rest of the string with it, because the pattern also accepts the end of the text as
 * its end.
 */
const textOf = (markup: string) => plainText(markup.replace(/<style\b.*?(?:<\/style>|$)/gis, ""))
/**
 * Spreading splits by code points, so an emoji made of two UTF-16 units isn't cut in half. A name
 * of 25 letters keeps its first 20, without an ellipsis.
 */
const shortTextOf = (markup: string) => [...textOf(markup)].slice(0, SHORT_NAME).join("")

/**
 * Of the item only the status is observable. The data stays as the service sent it, so a row
 * redraws when a restore or deletion moves on.
 */
const TrashRow = observer(function Row({ item }: { item: TrashItem }) {
  const theme = useTheme()
  const { name, ancestors, has_more_children } = item.data
  // Pictures seldom have a name.
  const children = item.data.children.map(shortTextOf).filter(Boolean)
  const isRestoring = item.status === TrashItemStatus.Restoring
  const row = useRef<HTMLLIElement>(null)
  // It has to be a layout effect: its cleanup runs while the row is still in the document, with
  // siblings and focus to look at. The cleanup of a plain effect would come after the removal. The
  // empty dependency list keeps mere redraws from moving the focus.
  useLayoutEffect(() => {
    const element = row.current!
    // When a row with the focus leaves the list, its neighbour gets the focus: the keyboard can go on from there.
    return () => {
      // The last row falls back to the one above it. A row that is alone has neither, and the
      // focus is left as it is.
      const next = element.nextElementSibling ?? element.previousElementSibling
      // An element contains itself, so this also holds when the row has the focus and not one of
      // its buttons. A focus elsewhere on the page stays put.
      if (next && element.contains(document.activeElement)) (next as HTMLElement).focus()
    }
  }, [])

  const small = cssClass({ fontSize: 12, lineHeight: "18px", color: theme.gray3 })
  return (
    <li
      ref={row}
      tabIndex={-1}
      className={cssClass({ padding: "10px 0", borderBottom: `1px solid ${theme.gray6}`, ...focusRing }, "trashRow")}
    >
      <div className={cssClass({ display: "flex", alignItems: "center", gap: 4, minHeight: 36, fontSize: 14 })}>
        <div className={cssClass({ flex: 1, minWidth: 0, marginRight: 8, overflowWrap: "anywhere" })}>
          {ancestors.length > 0 && (
            <div className={small}>
              {ancestors.map((ancestor, index) => (
                <Fragment key={index}>
                  {shortTextOf(ancestor)} <Icon icon="chevron-right" size="xs" />{" "}
                </Fragment>
              ))}
            </div>
          )}
          <div className={cssClass({ lineHeight: "22px" })}>{textOf(name)}</div>
          {children.length > 0 && (
            <div className={small}>
              <Icon icon="arrow-right" /> {children.join(" • ")}
              {has_more_children && " …"}
            </div>
          )}
        </div>
        {rowActions(item, () => row.current?.focus())}
      </div>
      {isRestoring && (
        <div className={cssClass({ ...box, padding: "8px 12px", fontSize: 12, background: theme.gray7 })}>
          This restore may take some time. Feel free to close this dialog and check back later.
        </div>
      )}
    </li>
  )
})

/** The buttons go once one of them is used, so the row takes the focus. */
function rowActions(item: TrashItem, focusRow: () => void): ReactNode {
  const look = { fontSize: 16, cursor: "pointer" }
  const run = (action: () => Promise<void>) => () => {
    // "Restored" soon stands under the pointer, and leads out of the trash.
    ignoreSecondClick()
    // Must come before the action, which sets the new status at once and so removes the button
    // that has the focus. The row stays, and can take the focus through its tabIndex of -1.
    focusRow()
    void action()
  }
  const { projectid } = item.data
  switch (item.status) {
    case TrashItemStatus.Deleted:
      return (
        <>
          <IconButton icon="undo" tooltip="Restore" style={look} onClick={run(() => item.restore())} />
          <Question
            label="Delete permanently"
            button={
              <IconButton icon="trash-alt" tooltip={!platformFlags.mobileLayout && "Delete permanently"} style={look} />
            }
            answer="Delete forever"
            onConfirm={run(() => item.delete())}
          >
            Are you sure you want to delete this forever? <b>You can't undo this.</b>
          </Question>
        </>
      )
    // Reached only when the item was found in the outline again, not when the service agreed to
    // restore it.
    case TrashItemStatus.Restored:
      return (
        <a
          className={link}
          href={ServerUrl.expand(`/#${projectid}/`)}
          onClick={event => {
            // Followed as a link, it would open in the system's browser.
            event.preventDefault()
            ioc("dialogs").hide()
            item.removeFromTrash()
            // Looked up at the click, since the item may have left the outline again. Then the
            // dialog still closes and the row goes, but nothing is opened.
            const reference = findProjectReferenceByProjectIdGlobally(projectid)
            if (reference) navigate(reference)
          }}
        >
          Restored
        </a>
      )
    // Both a failed restore and a failed deletion end here, without buttons. The next loadInitial
    // sets the item back to Deleted, which brings them back.
    case TrashItemStatus.Error:
      return (
        <span role="alert" className={cssClass({ maxWidth: 160, fontSize: 12, textAlign: "right", color: COLOR_RED })}>
          That didn't work. Open the trash again to retry.
        </span>
      )
    // Restoring and DeletingPermanently: a request is under way or the restored item hasn't
    // arrived, so no further action is offered.
    default:
      return <Spinner style={{ marginRight: 6 }} />
  }
}

interface QuestionProps {
  label: string
  button: ReactNode
  answer: string
  onConfirm(): void
}

/** A button that asks before it does what can't be undone. */
function Question({ label, button, answer, onConfirm, children }: PropsWithChildren<QuestionProps>) {
  const theme = useTheme()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <MenuButton
      label={label}
      button={button}
      placement="bottom-end"
      maxWidth={280}
      blockCloseOnInternalClick
      expanded={isOpen}
      setExpanded={setIsOpen}
    >
      <div className={cssClass({ padding: "0 16px", lineHeight: "20px", color: theme.menuTextColor })}>
        <QuestionText>{children}</QuestionText>
        <Button
          type="button"
          buttonStyle={ButtonStyle.Primary}
          style={{ background: COLOR_RED }}
          hoverStyle={{ background: COLOR_RED_DARK }}
          onClick={() => {
            // The question about emptying stays mounted while rows remain, so it wouldn't go away
            // by itself during the deletion.
            setIsOpen(false)
            onConfirm()
          }}
        >
          {answer}
        </Button>
      </div>
    </MenuButton>
  )
}

/** The focus stays at the button that asks, so a screen reader has to be told. */
function QuestionText({ children }: PropsWithChildren) {
  const text = useRef<HTMLDivElement>(null)
  // Runs once per mount, after the text is in the document, and reads it from there: the children
  // may hold bold parts, and textContent joins them into one string.
  useEffect(() => announce(text.current!.textContent), [])
  return (
    <div ref={text} className={cssClass({ marginBottom: 12 })}>
      {children}
    </div>
  )
}
