import type { PropsWithChildren } from "react"
import { cssClass } from "../../../org/kit/style/css-class"
import type { StyleRecord } from "../../../org/kit/style/style-record"

/** The buttons at the foot of a step. */
export function ButtonColumn({ style, children }: PropsWithChildren<{ style?: StyleRecord }>) {
  const look = { display: "flex", flexDirection: "column", maxWidth: 250, margin: "20px auto 0", textAlign: "center" }
  return <div className={cssClass({ ...look, ...style })}>{children}</div>
}
