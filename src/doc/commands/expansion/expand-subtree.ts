import { shell } from "../../../org/ports/shell"
import type { Row } from "../../screen/rows"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"

export function expandAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(true)
  void shell.rerenderApp()
}

export function collapseAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(false)
  void shell.rerenderApp()
}
