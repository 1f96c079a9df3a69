/*
 * Checks in a browser that a piece which throws while rendering leaves nothing behind, while the
 * pieces before and after it still draw.
 */
import { expect, test, vi } from "vitest"
import { render } from "../../testing/render"
import { drawPieces } from "./draw-pieces"

test("a piece that fails takes no other with it", () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const broken = () => {
    throw new Error("broken")
  }
  const { container } = render(drawPieces({ pieces: [() => <i>one</i>, broken, () => <i>two</i>] }))
  expect(container.textContent).toBe("onetwo")
})
