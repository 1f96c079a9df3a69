import type { PropsWithChildren } from "react"
import { Button, type ButtonProps, ButtonStyle } from "../../../org/kit/controls/button"
import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"

/** The buttons at the foot of a step. */
export function ButtonColumn({ style, children }: PropsWithChildren<{ style?: StyleRecord }>) {
  const look = { display: "flex", flexDirection: "column", maxWidth: 250, margin: "20px auto 0", textAlign: "center" }
  return <div className={cssClass({ ...look, ...style })}>{children}</div>
}

/** The one that leads on to the next step. */
export const MainButton = (props: PropsWithChildren<ButtonProps>) => (
  <Button large type="submit" buttonStyle={ButtonStyle.Primary} {...props} />
)
