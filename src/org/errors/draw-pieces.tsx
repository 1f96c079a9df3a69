import type { ReactNode } from "react"
import { ErrorBoundary } from "./error-boundary"

type Piece = () => ReactNode

/** Draws what features add to a place on the screen. A piece that fails takes no other with it. */
export function drawPieces({ pieces }: { pieces: readonly Piece[] }): ReactNode {
  return pieces.length ? pieces.map((draw, index) => drawApart(draw, index)) : null
}

/** Draws inside a boundary: called right where it stands, an error would reach everything around it. */
export const drawApart = (draw: Piece, key?: number) => (
  <ErrorBoundary key={key}>
    <Drawing draw={draw} />
  </ErrorBoundary>
)

const Drawing = ({ draw }: { draw: Piece }) => draw()
