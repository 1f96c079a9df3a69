import { useEffect } from "react"
import { ioc } from "../../../metal/registries"

const carriesFiles = (event: React.DragEvent | DragEvent) => event.dataTransfer?.types.includes("Files") ?? false

/** Files that are dragged over the page show where they would land. */
export const fileDropHandlers = {
  onDragOver(event: React.DragEvent) {
    if (carriesFiles(event)) ioc.maybe("moving")?.fileDragging(event.nativeEvent)
  },
  onDrop(event: React.DragEvent) {
    if (carriesFiles(event)) ioc.maybe("moving")?.finishFileDragging([...event.dataTransfer.files])
  },
}

/** Ends the drag when the files leave the window, or are let go beside the sheet. */
export function useFileDragEnd(): void {
  useEffect(() => {
    const listeners = new AbortController()
    const on = (type: "dragleave" | "dragover" | "drop", handle: (event: DragEvent) => void) =>
      document.addEventListener(type, event => carriesFiles(event) && handle(event), { signal: listeners.signal })
    const end = () => ioc.maybe("moving")?.finishFileDragging([])

    on("dragleave", event => event.relatedTarget || end())
    // Left to the browser, a drop would open the file in place of the page.
    on("dragover", event => event.preventDefault())
    on("drop", event => {
      if (!(event.target instanceof HTMLInputElement && event.target.type === "file")) event.preventDefault()
      end()
    })
    return () => listeners.abort()
  }, [])
}
