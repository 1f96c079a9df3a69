import { useState } from "react"
import { cssClass } from "../../../org/kit/style/css-class"
import { useTheme } from "../../../org/kit/style/theme-context"
import { createNewProjectReference, focusName } from "../../commands/items"
import { getProjectReferenceFromElement } from "../../commands/rows"
import { runInOperationBatchSynchronously } from "../../undo/batches"
import { plusIcon } from "../item/add-child-button"

/** Stands at the end of an open list, under the guide line: makes an item after the list's own. */
export function AddSiblingButton() {
  const theme = useTheme()
  const [isUsed, setUsed] = useState(false)
  const className = cssClass({
    all: "unset",
    position: "absolute",
    left: -11,
    bottom: 3,
    width: 20,
    height: 20,
    opacity: 0,
    color: theme.pageControlsColor,
    cursor: "pointer",
    circle: { fill: theme.pageControlsActiveBackground },
    "&:hover": { opacity: isUsed ? 0 : 0.7 },
    "&:active": { opacity: 1 },
    "@media print": { display: "none" },
  })
  return (
    <button
      type="button"
      className={`addSiblingButton ${className}`}
      tabIndex={-1}
      aria-label="Add an item after this list"
      onMouseEnter={() => setUsed(false)}
      onClick={event => {
        setUsed(true)
        addSiblingAfter(event.currentTarget)
      }}
    >
      {plusIcon}
    </button>
  )
}

function addSiblingAfter(button: Element) {
  const item = getProjectReferenceFromElement(button).getItem()
  const parent = item?.parent
  if (!item || !parent?.projectReference.canCreateChild()) return
  runInOperationBatchSynchronously(() => {
    const created = createNewProjectReference(parent.projectReference, item.priority + 1)
    if (created) focusName(created)
  })
}
