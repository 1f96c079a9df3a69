import { reactor } from "../../metal/registries"
import { getProjectReferenceFromElement } from "../screen/rows"

/**
 * Draws the rows again that hold such an element when somebody joins or is renamed: the names are kept in the shared
 * item, so nothing about the rows' own items changes. Rows that aren't drawn will get the new names anyway.
 */
export function redrawWhenNamesChange(selector: string): void {
  reactor.plug({
    reactor: {
      ProjectItem: {
        metadataChanged({ metadataPatches }) {
          if (!metadataPatches.some(({ path }) => path[0] === "participants")) return
          for (const element of document.querySelectorAll(`.project ${selector}`)) {
            getProjectReferenceFromElement(element).getItem()?.markChanged()
          }
        },
      },
    },
  })
}
