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
  /** Whether Cancel has the focus: somebody who goes on writing mustn't say yes by the next blank. */
  isCancelFirst?: boolean
  className?: string
}

/** What a dialog shows that asks before something happens. It hides no dialog itself. */
export function ConfirmBox(props: Props) {
  const { title, bodyText, confirmButtonText, onConfirm, onClose, isCancelFirst = false, className } = props
  return (
    <div className={className}>
      <DialogTitle style={WHOLE_TITLE}>{title}</DialogTitle>
      <div className={cssClass({ margin: `${units(2)}px 0 ${units(3)}px`, fontSize: 15, lineHeight: "24px" })}>
        {bodyText}
      </div>
      <div className={cssClass({ display: "flex", flexWrap: "wrap", gap: units(1) })}>
        <Button
          large
          type="button"
          buttonStyle={ButtonStyle.Primary}
          onClick={onConfirm}
          data-autofocus={!isCancelFirst || undefined}
        >
          {confirmButtonText}
        </Button>
        <Button
          large
          type="button"
          buttonStyle={ButtonStyle.Secondary}
          onClick={onClose}
          data-autofocus={isCancelFirst || undefined}
        >
          Cancel
        </Button>
      </div>
    </div>
  )
}
