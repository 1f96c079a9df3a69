import type { ReactNode } from "react"
import { DialogTitle, WHOLE_TITLE } from "../layers/dialog-text"
import { cssClass } from "../style/css-class"
import { units } from "../style/units"
import { Button, ButtonStyle } from "./button"

interface Props {
  title: ReactNode
  bodyText: ReactNode
  confirmButtonText: string
  onConfirm: () => void
  /** The other control: it leaves things as they are. */
  onClose: () => void
  className?: string
}

/** What a dialog shows that asks before something happens. It hides no dialog itself. */
export function ConfirmBox({ title, bodyText, confirmButtonText, onConfirm, onClose, className }: Props) {
  return (
    <div className={className}>
      <DialogTitle style={WHOLE_TITLE}>{title}</DialogTitle>
      <div className={cssClass({ margin: `${units(2)}px 0 ${units(3)}px`, fontSize: 15, lineHeight: "24px" })}>
        {bodyText}
      </div>
      <div className={cssClass({ display: "flex", flexWrap: "wrap", gap: units(1) })}>
        <Button large type="button" buttonStyle={ButtonStyle.Primary} onClick={onConfirm} data-autofocus>
          {confirmButtonText}
        </Button>
        <Button large type="button" buttonStyle={ButtonStyle.Secondary} onClick={onClose}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
