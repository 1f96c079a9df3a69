/*
 * Connects files to the rest of the app with one register call that adds services, event
 * reactions, middleware and decorators. Dropped and pasted files go straight to uploadFiles; the
 * slash command, item menu and camera button get there through pickFilesInto, which opens a
 * chooser first. Once an item has an attachment, Attachment.for decides its preview, its name
 * class and which search finds it. The object `filled` is shared with the upload code, which sets
 * it after placing files; here it steers Enter and is cleared on blur.
 */
import type { FunctionComponent } from "react"
import { Editor } from "../../../editor/core"
import type { Provider } from "../../../metal/app"
import { hooks, reactor, uiDecorators } from "../../../metal/registries"
import { reportLog } from "../../../org/errors/report"
import { Dropdown } from "../../../org/kit/controls/dropdown"
import { IconButton } from "../../../org/kit/controls/icon-button"
import type { IconName } from "../../../org/kit/icons/icon"
import { SettingsRow } from "../../../org/kit/layers/settings-section"
import { MenuItem } from "../../../org/kit/menus/menu-item"
import { platformFlags } from "../../../org/platform/flags"
import { isLoggedIn } from "../../../org/user/user-readers"
import { Attachment, itemHasFile } from "../../files/attachment"
import { mayHaveFile } from "../../files/file-metadata"
import { AwaitedFile, drawPreview, FilePreviewPiece, imageNameClass } from "../../files/file-preview"
import { deliverLateNews, FileUpload, goOnWithUploads } from "../../files/file-upload"
import { FileUploader } from "../../files/file-uploader"
import { ImageViewer } from "../../files/image-viewer"
import { loadAllPreviews } from "../../files/preview-loader"
import { stateOperator } from "../../search/operators"
import { addSearchQueryNode } from "../../search/query/registry"
import { useSettingToggle } from "../../settings/use-setting-toggle"
import type { ItemMenuElement } from "../../shell/menu-entries"
import {
  areFilesBeingRead,
  FilePrompter,
  filePickers,
  filled,
  pastedImages,
  pickFilesInto,
  uploadFiles,
} from "./upload-files"

declare module "../../../metal/keys" {
  interface Services {
    "mobile-accessory:camera": FunctionComponent
  }
}

/** Files and pictures in items: how they get there, how they show, and how they are found. */
const filesProvider: Provider = {
  name: "doc/plugins/files",

  register(app) {
    app.resolver("plugin:files:prompter", () => new FilePrompter())
    app.resolver("plugin:files:uploader", () => new FileUploader())
    app.resolver("mobile-accessory:camera", () => CameraAccessory)
    app.resolver("slash.commands:upload-file", () => ({
      group: "Actions",
      label: "Upload file",
      icon: "file",
      available: isLoggedIn,
      // With several items, the first one alone gets the files. If the list is empty, item is
      // undefined and pickFilesInto returns before a chooser opens.
      execute: ({ items: [item] }) => void pickFilesInto(item, filePickers.anyFile),
    }))

    reactor.plug({
      reactor: {
        Dropzone: { drop: ({ files, target, priority }) => void uploadFiles(files, target, priority) },
        ProjectItem: {
          duplicate: ({ original, duplicate }) => Attachment.for(original)?.aliasTo(duplicate),
          metadataChanged: deliverLateNews,
        },
        ItemOperation: { subtreeUndeleted: deliverLateNews },
        Settings: { register: ({ sections }) => sections.push({ title: "Images", Options: ImagesSettings }) },
        ItemRender: {
          nameClasses({ item, classes }) {
            if (Attachment.for(item)?.previewable) classes.push(imageNameClass(item))
          },
        },
      },
    })

    // A picture without a caption has a blank name, yet its item must not count as empty.
    // Returning false without next() settles that before later handlers are asked.
    hooks.middleware("item:is-empty", (item, next) => !itemHasFile(item) && next())
    hooks.middleware("item:can-merge", ({ merged }, next) => !itemHasFile(merged) && next())
    hooks.middleware("app:init", (value, next) => {
      // Not awaited, so startup goes on while earlier uploads resume. The catch keeps a failure
      // from becoming an unhandled rejection.
      void goOnWithUploads().catch(reportLog)
      return next(value)
    })
    // Files still being read have no place in the outline yet, so they are asked about separately
    // from FileUpload.any.
    hooks.middleware("app:has-unsaved-data", (_, next) => areFilesBeingRead() || FileUpload.any || next())
    hooks.middleware("print:prepare", ({ waits }, next) => {
      for (const wait of loadAllPreviews()) waits.push(wait)
      next()
    })
    takePastedImages()
    goOnBelowNewFiles()

    uiDecorators.decorate("plugin:files:preview", drawPreview)
    uiDecorators.decorate("item:placeholder", (item, next) => (itemHasFile(item) ? null : next()))
    uiDecorators.decorate("app:pieces", ({ pieces }, next) => next({ pieces: [...pieces, () => <ImageViewer />] }))
    uiDecorators.decorate("item:name:after", ({ item, pieces }, next) => {
      const attachment = Attachment.for(item)
      // The attachment wins over the metadata: AwaitedFile is drawn only while the metadata hints
      // at a file that Attachment.for doesn't know.
      if (attachment) pieces.push(() => <FilePreviewPiece item={item} attachment={attachment} />)
      else if (mayHaveFile(item)) pieces.push(() => <AwaitedFile item={item} />)
      return next()
    })
    uiDecorators.decorate("item:menu:elements", (props, next) => {
      const { item, isReadOnly, elements } = props
      if (isReadOnly || !isLoggedIn()) return next()
      const entry = (icon: IconName, label: string, picker: keyof typeof filePickers): ItemMenuElement => ({
        icon,
        label,
        action: () => pickFilesInto(item, filePickers[picker]),
      })
      const photo = platformFlags.mobileLayout ? [entry("camera", "Take Photo", "photo")] : []
      // Existing entries keep their place in front. Two entries become four in the mobile layout,
      // with Take Photo before Upload file, and three elsewhere.
      return next({ ...props, elements: [...elements, ...photo, entry("file", "Upload file", "anyFile")] })
    })

    addSearchQueryNode("has:file", () => HasFileQueryNode)
    addSearchQueryNode("has:image", () => HasImageQueryNode)
  },
}

export default filesProvider

/**
 * Text pastes go on to the next handler, as pastedImages returns an empty list for them. When
 * images are taken, preventDefault stops the browser from inserting them as well, and the chain
 * ends here.
 */
function takePastedImages() {
  hooks.middleware("editor:paste", ({ editor, event }, next) => {
    const images = pastedImages(event.clipboardData)
    if (!images.length || !editor.item) return next()
    event.preventDefault()
    void uploadFiles(images, editor.item)
  })
}

/** With a picture and no text, Enter makes an item above. Right after the picture was added, it makes one below. */
function goOnBelowNewFiles() {
  hooks.middleware("editor:blur", (_, next) => {
    // Once the caret has left, Enter follows the usual rule again, even if the user comes back to
    // the same row.
    filled.editor = undefined
    next()
  })
  hooks.middleware("item:create-after?", ({ content }, next) => {
    // The root is compared by identity, so other rows aren't affected. A typed caption such as
    // "Cat" makes this false, and next() decides.
    const isFilled = filled.editor?.root === content && !content.textContent
    return isFilled || next()
  })
}

const HasFileQueryNode = stateOperator({
  token: "has:file",
  icon: "file",
  // The strict comparison matters: without an attachment the value is undefined, and a plain
  // negation would match every item that has no file. Previewable images don't match here but
  // under has:image.
  test: item => Attachment.for(item)?.previewable === false,
})

const HasImageQueryNode = stateOperator({
  token: "has:image",
  icon: "image",
  test: item => Attachment.for(item)?.previewable === true,
})

function ImagesSettings() {
  // One boolean setting backs both choices: on means Small, off means Big, so exactly one of them
  // is shown as selected.
  const { on, turnOn, turnOff } = useSettingToggle("display_image_previews_as_thumbnails")
  return (
    <SettingsRow label="Image thumbnails size">
      <Dropdown large label="Image thumbnails size">
        <MenuItem label="Small" isSelected={on} onSelect={turnOn} />
        <MenuItem label="Big" isSelected={!on} onSelect={turnOff} />
      </Dropdown>
    </SettingsRow>
  )
}

/**
 * The focused item is looked up at the tap, not when the button is drawn, so the photo goes where
 * the caret is then. Without a focused editor nothing opens.
 */
function CameraAccessory() {
  return (
    <IconButton
      icon="camera"
      label="Take Photo"
      onClick={() => pickFilesInto(Editor.focusedInstance?.item, filePickers.photo)}
    />
  )
}
