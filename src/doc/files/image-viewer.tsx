/*
 * Shows an attachment's picture over the whole window, and offers the image menu that both the
 * viewer and other parts of the page can use. What is shown lives in the app state under
 * `image.details.for`: `openImageViewer` sets it, `ImageViewer` draws from it, and closing empties
 * it. A history entry runs alongside that state, so opening pushes one and closing by click,
 * Escape or menu steps back over it. Menu actions that call the service go through `attempt`,
 * which turns a rejected promise into a log entry and a message.
 */
import { useEffect } from "react"
import { createPortal } from "react-dom"
import { ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { ButtonStyle } from "../../org/kit/controls/button"
import { IconButton } from "../../org/kit/controls/icon-button"
import { useScrollLock } from "../../org/kit/hooks/use-scroll-lock"
import type { IconName } from "../../org/kit/icons/icon"
import { WHOLE_TITLE } from "../../org/kit/layers/dialog-text"
import { useDialogFocus } from "../../org/kit/layers/use-dialog-focus"
import { MenuButton } from "../../org/kit/menus/menu-button"
import { MenuItem } from "../../org/kit/menus/menu-item"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"
import { listen } from "../../org/platform/listen"
import { useAppStateSelector } from "../../org/state/react-bindings"
import { getAppState, updateState } from "../../org/state/store"
import { isLoggedIn } from "../../org/user/user-readers"
import type { Size } from "../../org/util/size"
import { ShortcutButton } from "../commands/shortcuts/shortcut-button"
import type { Attachment } from "./attachment"
import { PreviewLoader } from "./preview-loader"

declare module "../../org/state/app-state" {
  interface AppState {
    /** The picture that fills the window. */
    image?: { details: { for?: Attachment } }
  }
}

/**
 * Reads the store at the moment of the call, for code outside rendering. `ImageViewer` subscribes
 * by a selector instead.
 */
const shownAttachment = () => getAppState().image?.details.for

/** The viewer has an entry in the history, so that Back closes it and stays on the page. */
export function openImageViewer(attachment: Attachment): void {
  // The touch layout doesn't draw it.
  if (platformFlags.mobileLayout) return
  // Only the first picture adds an entry. When another one replaces it while the viewer is open,
  // the entry is reused, so a single Back still closes the viewer.
  if (!shownAttachment()) history.pushState({ image: true }, "")
  updateState({ image: { details: { for: attachment } } })
}

/**
 * Does nothing when no picture is shown, so menu actions may call it even when the menu wasn't
 * opened from the viewer.
 */
function closeImageViewer(): void {
  if (!shownAttachment()) return
  hideViewer()
  // Steps back only if the current entry is the viewer's own, or the user would leave the page he
  // is on. The `popstate` that follows may call `hideViewer` again, which merely empties the
  // details once more.
  if (history.state?.image) history.back()
}

/** Leaves the history alone: a step back would undo the navigation that is under way. */
const hideViewer = () => void updateState({ image: { details: {} } })

export function ImageViewer() {
  const attachment = useAppStateSelector(state => state?.image?.details.for)
  const size = attachment?.imageSize
  // Without an `imageSize` nothing is drawn, as the overlay computes its layout from it.
  return attachment && size ? createPortal(<ViewerOverlay attachment={attachment} size={size} />, document.body) : null
}

/**
 * Mounted only while a picture is shown, so the scroll lock and the listeners last just as long.
 */
function ViewerOverlay({ attachment, size }: { attachment: Attachment; size: Size }) {
  const focus = useDialogFocus(true)
  useScrollLock(true)
  ioc("location:change:before").use(hideViewer)
  // By the time of `popstate` the browser has already left the entry, so only the state is left to
  // clear. `closeImageViewer` could step back a second time here.
  useEffect(() => listen(window, { popstate: hideViewer }), [])
  useEffect(() => {
    const keydown = (event: KeyboardEvent) => {
      // An open menu closes first.
      if (event.key !== "Escape" || document.querySelector(".keep-overlay[aria-expanded=true]")) return
      event.stopPropagation()
      closeImageViewer()
    }
    // In the capture phase the window gets the key before the elements in the page, so stopping it
    // above keeps Escape from their handlers as well.
    return listen(window, { keydown }, { capture: true })
  }, [])

  return (
    <div
      {...focus}
      role="dialog"
      aria-modal
      aria-labelledby="viewed-image"
      tabIndex={-1}
      className={cssClass(overlay, "overlay")}
      onClick={({ target, currentTarget }) => {
        // The menu's list stands elsewhere in the page.
        if (currentTarget.contains(target as Node) && !(target as Element).closest(".keep-overlay")) closeImageViewer()
      }}
    >
      <span id="viewed-image" hidden>
        {attachment.desc}
      </span>
      <div className={cssClass(topBar)}>
        <AttachmentMenu attachment={attachment} options={["original", "download", "settings", "delete"]} />
      </div>
      <div className={cssClass(stage)}>
        <PreviewLoader for={attachment} size={size} width={`min(${size.width}px, ${100 * size.aspect}cqh)`} />
      </div>
    </div>
  )
}

/**
 * The overlay can take the focus itself through its `tabIndex`, hence no outline.
 */
const overlay = {
  position: "fixed",
  inset: 0,
  zIndex: 1000,
  display: "flex",
  flexDirection: "column",
  background: "rgba(0, 0, 0, 0.9)",
  outline: "none",
  userSelect: "none",
  "@media print": { display: "none" },
} as const
const topBar = { display: "flex", alignItems: "center", justifyContent: "flex-end", height: 70, paddingRight: 15 }
/**
 * `containerType` makes the `cqh` in the picture's width refer to this element's height. With an
 * aspect of 1.5 and a stage 600px high, 150cqh is 900px: a picture 3000px wide is drawn 900px
 * wide, one of 400px keeps its 400px.
 */
const stage = {
  flex: 1,
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  margin: "0 15px 30px",
  containerType: "size",
} as const

/** Runs something that needs the service, and tells the user when it fails. */
function attempt(action: Promise<void>, failure: string): void {
  // Nothing is returned, so callers can't wait for the end. Only a rejection lands here, not an
  // error thrown before the promise exists.
  action.catch(error => {
    reportLog(error)
    ioc("messages").failure(failure)
  })
}

export const download = (attachment: Attachment) => attempt(attachment.download(), "The file could not be downloaded.")

/**
 * `hidden` leaves an option out and doesn't depend on the attachment; `disabled` keeps it visible
 * but greyed for this attachment.
 */
interface MenuOption {
  icon: IconName
  label: string
  action(attachment: Attachment): void
  disabled?(attachment: Attachment): boolean
  hidden?(): boolean
}

const isUploading = (attachment: Attachment) => attachment.uploading !== undefined

/**
 * `satisfies` checks the entries yet keeps their names as literal keys, from which
 * `AttachmentMenu` types its `options`.
 */
const menuOptions = {
  fullScreen: {
    icon: "expand-arrows",
    label: "Show full-screen",
    // The menu gives the caret back first, for the viewer to note.
    action: attachment => queueMicrotask(() => openImageViewer(attachment)),
    // `openImageViewer` returns at once in this layout, so the option would have no effect.
    hidden: () => platformFlags.mobileLayout,
  },
  original: {
    icon: "external-link",
    label: "View original",
    action: attachment => attempt(attachment.open(), "The image could not be opened."),
    disabled: isUploading,
  },
  download: { icon: "long-arrow-down", label: "Download", action: download, disabled: isUploading },
  // Dialogs would stand behind the viewer.
  delete: {
    icon: "trash",
    label: "Delete",
    action(attachment) {
      closeImageViewer()
      // The folder is read now and handed over, so confirming deletes from the folder that was
      // current when the dialog opened.
      ioc("dialogs").show(<DeleteImageDialog attachment={attachment} folder={attachment.metadata.objectFolder} />)
    },
    // The service takes no deletion from a link's visitor.
    disabled: attachment => attachment.readonly || isUploading(attachment) || !isLoggedIn(),
  },
  settings: {
    icon: "cog",
    label: "Settings",
    action() {
      closeImageViewer()
      ioc.maybe("settings:dialog")?.("Images")
    },
    hidden: () => !isLoggedIn(),
  },
} satisfies Record<string, MenuOption>

export function AttachmentMenu({
  attachment,
  options,
}: {
  attachment: Attachment
  options: (keyof typeof menuOptions)[]
}) {
  const theme = useTheme()
  // The options appear in the caller's order. Widening to `MenuOption` lets `hidden` and
  // `disabled` be read from entries that don't define them.
  const shown = options.map((name): MenuOption => menuOptions[name]).filter(option => !option.hidden?.())
  const pressed = { background: theme.background, opacity: 0.95 }
  // The later `opacity` overrides the spread one: the button rests at 0.75 and rises to 0.95 under
  // the pointer or when pressed.
  const face = { ...pressed, opacity: 0.75, color: theme.defaultFontColor, "&:hover": pressed, "&:active": pressed }
  return (
    <MenuButton
      className="keep-overlay"
      label="Image options"
      placement="bottom-end"
      button={<IconButton icon="ellipsis-v" size={32} style={{ ...face, fontSize: 18 }} />}
    >
      {shown.map(({ icon, label, action, disabled }) => (
        <MenuItem
          key={label}
          icon={icon}
          label={label}
          disabled={disabled?.(attachment)}
          onSelect={() => action(attachment)}
        />
      ))}
    </MenuButton>
  )
}

function DeleteImageDialog({ attachment, folder }: { attachment: Attachment; folder: string }) {
  const dialogs = ioc("dialogs")
  // The dialog closes without waiting for the deletion, so a failure shows up as a message
  // afterwards.
  const confirm = () => {
    attempt(attachment.delete(folder), "The image could not be deleted.")
    dialogs.hide()
  }
  return (
    <>
      <dialogs.Title style={WHOLE_TITLE}>You are about to delete an image.</dialogs.Title>
      <dialogs.Paragraph>Image will be deleted, but the item will stay. This action is irreversible.</dialogs.Paragraph>
      <div className={cssClass({ display: "flex", justifyContent: "flex-end", gap: 8, marginTop: 24 })}>
        <ShortcutButton large buttonStyle={ButtonStyle.Secondary} shortcut="esc" onClick={() => dialogs.hide()}>
          Cancel
        </ShortcutButton>
        <ShortcutButton large buttonStyle={ButtonStyle.Primary} shortcut="return" shortCutText="⏎" onClick={confirm}>
          Delete Image
        </ShortcutButton>
      </div>
    </>
  )
}
