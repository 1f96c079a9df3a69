/*
 * Decides whether a mirror's source lies outside the space the mirror is placed in, and draws a
 * small warning for it. The row asks the check at each drawing and mounts the notice only when it
 * holds. A click on the notice opens an alert with the path to the source.
 */
import { memo } from "react"
import { ioc } from "../../../metal/registries"
import { keepFocus } from "../../../org/kit/controls/keep-focus"
import { Icon } from "../../../org/kit/icons/icon"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import type { Item } from "../../classes/item"
import { Breadcrumbs, smallPath } from "../breadcrumbs"

/** Others who see this list can't see what the mirror shows, since its source isn't shared with them. */
export function isPrivateMirror(item: Item): boolean {
  const source = item.toSource()
  // Ordinary items leave here, so the space comparison runs for mirrors alone.
  if (!source.isMirror()) return false
  // A mirror in the main tree, outside a shared part, needs no warning. Without a `projectTree`
  // the test fails and the spaces below decide.
  if (source.projectTree?.isMainProjectTree && !source.sharedSubtreeInfo) return false
  return !source.areInSameSpace(source.toDestination().toViewable())
}

/**
 * `version` isn't read inside: `memo` compares props, and a changed item may be the same object,
 * so only a new version draws the notice again.
 */
export const PrivateMirrorNotice = memo(function MirrorNotice({ item }: { item: Item; version: number }) {
  const theme = useTheme()
  return (
    <div
      className={cssClass({
        display: "inline-flex",
        alignItems: "center",
        gap: 6,
        margin: "2px 0 4px 24px",
        padding: "2px 8px",
        borderRadius: 4,
        fontSize: 12,
        backgroundColor: theme.gray7,
        color: theme.gray3,
      })}
    >
      <Icon icon="exclamation-triangle" />
      <button
        type="button"
        className={cssClass({ all: "unset", cursor: "pointer" })}
        onMouseDown={keepFocus}
        onClick={() => explain(item)}
      >
        Mirror of private node - <i>others cannot access</i>
      </button>
    </div>
  )
})

/**
 * Depends on no theme, so one class made at load serves both paragraphs.
 */
const paragraph = cssClass({ margin: "12px 0", fontSize: 14, lineHeight: "20px" })

function explain(item: Item) {
  // Kept in a variable because a click on a breadcrumb must also hide this alert.
  const dialogs = ioc("dialogs")
  dialogs.showAlert(
    <>
      <p className={paragraph}>
        The source of this mirror is outside the shared document where you have placed it. For technical reasons, this
        means others in the shared document cannot see it.
      </p>
      <div className={cssClass({ padding: 12, borderRadius: 6, border: "1px solid currentColor", fontSize: 13 })}>
        The source node for this mirror is:
        <Breadcrumbs
          {...smallPath}
          currentItem={item.toDestination()}
          showHome={false}
          onBreadcrumbClick={() => dialogs.hide()}
        />
      </div>
      <p className={paragraph}>
        If you would like others to see this mirror, please copy the source into the shared document. You can then place
        a mirror in the original location if you like.
      </p>
    </>,
    "Warning: Private mirror",
  )
}
