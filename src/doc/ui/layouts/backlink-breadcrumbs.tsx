/*
 * Follows the item's backlink metadata to the source item and draws the path to that source as
 * breadcrumbs; with no source ID, or none that resolves, it draws nothing.
 */
import { memo } from "react"
import { ioc } from "../../../metal/registries"
import { useTheme } from "../../../org/kit/style/theme-context"
import type { Item } from "../../classes/item"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { Breadcrumbs, useNamesAbove } from "../breadcrumbs"

const sizes = { minItemWidth: 80 }

/** Above an item that links here: where in the outline it stands. */
export const BacklinkBreadcrumbs = memo(function SourcePath({ item }: { item: Item }) {
  const theme = useTheme()
  const { sourceID } = ioc("mirror-item-metadata")(item).backlink ?? {}
  const source = typeof sourceID === "string" ? findItemByProjectIdGlobally(sourceID) : undefined
  // Runs even for an undefined source: below the early return, this hook would be skipped in some
  // renders, and React needs the same hooks in each.
  useNamesAbove(source)
  if (!source) return null
  // Exactly one ancestor turns Home on; with three, say, the path goes without it.
  const isTopLevel = source.getAncestors().length === 1
  return (
    <Breadcrumbs
      currentItem={source}
      version={source.version}
      hideCurrent
      showHome={isTopLevel}
      homeText="Home"
      threeDotPosition="left"
      sizes={sizes}
      customCSSColorStyles={{
        notCurrentItemColor: theme.headerFlyoutPopupTextColor,
        separatorItemColor: theme.headerFlyoutPopupTextColor,
      }}
      style={{ position: "relative", top: 2, left: -8, height: 16, marginTop: 8, lineHeight: "24px" }}
    />
  )
})
