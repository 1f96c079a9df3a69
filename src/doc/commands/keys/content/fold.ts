import { ioc } from "../../../../metal/registries"
import { shell } from "../../../../org/ports/shell"
import { getProjectReferenceFromDomProject } from "../../../trees/lookups"
import { shouldShowCompletedProjects } from "../../completion"
import { clickExpandButton, collapseAllDescendantsOfProject, expandAllDescendantsOfProject } from "../../expansion"
import { getAncestorCounts, isNavigable, type Row } from "../../rows"
import { inContent } from "./content-key"

const isWholePage = (row: Row) => row.classList.contains("selected") && !row.classList.contains("boardColumn")

/** The rows below that have children and are open, or closed. */
function foldable(row: Row, open: boolean): Row[] {
  return [...row.querySelectorAll<Row>(".project:not(.task)")].filter(
    each =>
      each.classList.contains("open") === open && (open || each.classList.contains("collapsed")) && isNavigable(each),
  )
}

function setExpanded(rows: Row[], expanded: boolean) {
  for (const row of rows) getProjectReferenceFromDomProject(row).setExpanded(expanded)
  void shell.rerenderApp()
}

/** Closes the row, or the deepest open level of the page. */
export const foldOneLevel = inContent(({ event, row, item }) => {
  event.preventDefault()
  if (isWholePage(row)) {
    const { numAncestorsToProjectMap, maxNumAncestors } = getAncestorCounts(foldable(row, true))
    setExpanded(numAncestorsToProjectMap.get(maxNumAncestors) ?? [], false)
  } else if (item?.isExpanded && !row.classList.contains("task")) {
    void ioc("ui:item:collapse")(item).performWithAnimation()
  }
})

/** Opens the row, or the highest closed level of the page. */
export const unfoldOneLevel = inContent(({ event, row, item }) => {
  event.preventDefault()
  if (isWholePage(row)) {
    const { numAncestorsToProjectMap, minNumAncestors } = getAncestorCounts(foldable(row, false))
    setExpanded(numAncestorsToProjectMap.get(minNumAncestors) ?? [], true)
    return
  }
  const halfOpen = `halfOpenSearchMatchAncestorWhenCompleted${shouldShowCompletedProjects() ? "Visible" : "Hidden"}`
  if (item && !row.classList.contains("task") && (!item.isExpanded || row.classList.contains(halfOpen))) {
    void ioc("ui:item:expand")(item).performWithAnimation()
  }
})

export const toggleFolding = inContent(({ event, row }) => {
  event.preventDefault()
  if (!isWholePage(row)) void clickExpandButton(row, true, true)
  else if (row.querySelector(".project.collapsed")) expandAllDescendantsOfProject(row)
  else collapseAllDescendantsOfProject(row)
})
