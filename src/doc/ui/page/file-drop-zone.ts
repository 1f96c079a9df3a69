import { useEffect } from "react"
import { ioc } from "../../../metal/registries"

const carriesFiles = (event: React.DragEvent | DragEvent) => event.dataTransfer?.types.includes("Files") ?? false

/** Files that are dragged over the page show where they would land. */
export const fileDropHandlers = {
  onDragOver(event: React.DragEvent) {
    if (!carriesFiles(event)) return
    // Without this the browser would open the file in place of the page.
    event.preventDefault()
    ioc.maybe("moving")?.fileDragging(event.nativeEvent)
  },
  onDrop(event: React.DragEvent) {
    if (!carriesFiles(event)) return
    event.preventDefault()
    ioc.maybe("moving")?.finishFileDragging([...event.dataTransfer.files])
  },
}

/** Ends the drag when the files leave the window. */
export function useFileDragEnd(): void {
  useEffect(() => {
    const leave = (event: DragEvent) => {
      if (!event.relatedTarget && carriesFiles(event)) ioc.maybe("moving")?.finishFileDragging([])
    }
    document.addEventListener("dragleave", leave)
    return () => document.removeEventListener("dragleave", leave)
  }, [])
}
