import { useState } from "react"
import { cssClass } from "../../../org/kit/style/css-class"
import { useFont } from "../../../org/kit/style/font-context"
import { useTheme } from "../../../org/kit/style/theme-context"
import { createNewProjectReference, focusName } from "../../commands/items"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { runInOperationBatchSynchronously } from "../../undo/batches"
import { plusIcon } from "../item/add-child-button"
import { perLook } from "../item/per-look"

/** Stands at the end of an open list, under the guide line: makes an item after the list's own. */
export function AddSiblingButton() {
  const [isShown, setShown] = useState(false)
  return (
    <button
      type="button"
      className={`addSiblingButton ${buttonClass(useTheme(), useFont())}`}
      tabIndex={-1}
      aria-label="Add an item after this list"
      onMouseEnter={() => setShown(true)}
      onMouseLeave={() => setShown(false)}
      onClick={event => {
        setShown(false)
        addSiblingAfter(event.currentTarget)
      }}
    >
      {isShown && plusIcon}
    </button>
  )
}

const buttonClass = perLook(theme =>
  cssClass({
    all: "unset",
    position: "absolute",
    left: -11,
    bottom: 3,
    width: 20,
    height: 20,
    color: theme.pageControlsColor,
    cursor: "pointer",
    "> svg": { display: "block", opacity: 0.7 },
    "> svg > circle": { fill: theme.pageControlsActiveBackground },
    "&:active > svg": { opacity: 1 },
    "@media print": { display: "none" },
  }),
)

function addSiblingAfter(button: Element) {
  const item = getProjectReferenceFromElement(button).getItem()
  const parent = item?.parent
  if (!item || !parent?.projectReference.canCreateChild()) return
  runInOperationBatchSynchronously(() => {
    const created = createNewProjectReference(parent.projectReference, item.priority + 1)
    if (created) focusName(created)
  })
}
