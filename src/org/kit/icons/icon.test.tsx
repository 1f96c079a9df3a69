/*
 * Checks that Icon loses nothing of the stored markup when it rebuilds it as path elements.
 */
import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { Icon, type IconName } from "./icon"
import { iconShapes } from "./icon-shapes"

test("every icon shows all of its drawing", () => {
  // React writes a closing tag for each path, so self-closing ones are spelt out likewise.
  const inside = (svg: string) => svg.replace(/^<svg[^>]*>|<\/svg>$/g, "").replaceAll("/>", "></path>")
  for (const [name, [outline, solid]] of Object.entries(iconShapes)) {
    const draw = (pack: "far" | "fas") => inside(renderToStaticMarkup(<Icon icon={name as IconName} pack={pack} />))
    expect([draw("far"), draw("fas")], name).toEqual([inside(outline), inside(solid)])
  }
})
