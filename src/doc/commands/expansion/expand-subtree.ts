import { shell } from "../../../org/ports/shell"
import { getProjectReferenceFromDomProject } from "../../trees/lookups"
import type { Row } from "../rows"

export function expandAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(true)
  void shell.rerenderApp()
}

export function collapseAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(false)
  void shell.rerenderApp()
}
