/*
 * Pins the arithmetic of fitting and rounding by comparing sizes as text, such as "400x200".
 */
import { expect, test } from "vitest"
import { Size } from "./size"

test.each([
  { box: { width: 400 }, fitted: "400x200" },
  { box: { width: 400, height: 100 }, fitted: "200x100" },
  { box: { height: 100 }, fitted: "200x100" },
  { box: { width: 2000 }, fitted: "1000x500" },
  { box: { width: 0, height: 0 }, fitted: "1000x500" },
])("1000x500 fits into $box as $fitted", ({ box, fitted }) => {
  // For the box 400x100 the width first gives 400x200, then the height halves that to 200x100.
  expect(String(new Size(1000, 500).fit(box))).toBe(fitted)
})

test("rounds up to steps, and knows no size without a rectangle", () => {
  expect(String(new Size(401, 20).ceil(400))).toBe("800x400")
  expect(Size.from(undefined)).toBeUndefined()
  expect(new Size(5, 5).portrait).toBe(false)
})
