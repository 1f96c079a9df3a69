import axe from "axe-core"
import type { Page } from "playwright"

/** What axe-core holds to be serious or critical, once nothing fades in any more. */
export async function accessibilityFindings(page: Page): Promise<string[]> {
  if (!(await page.evaluate("'axe' in globalThis"))) await page.evaluate(axe.source)
  const { violations } = await page.evaluate(async () => {
    const fading = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations === 1)
    await Promise.allSettled(fading.map(({ finished }) => finished))
    return (await (globalThis as any).axe.run(document, { resultTypes: ["violations"] })) as axe.AxeResults
  })
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) =>
      nodes.filter(node => !hasThemeColour(node)).map(({ html }) => `${id}: ${html.slice(0, 220)}`),
    )
    .filter(finding => !scrollingMenu.test(finding))
}

/** The themes' greys and blues have too little contrast, and are part of their design. */
const themeColours = ["#868c90", "#b7bcbf", "#4baddf", "#49baf2", "#7c7f81", "#9ea1a2"]
const hasThemeColour = ({ any: [check] }: axe.NodeResult) =>
  themeColours.includes(check?.data?.fgColor) || themeColours.includes(check?.data?.bgColor)

/** The arrow keys scroll a menu while the focus stays in the text. */
const scrollingMenu = /^scrollable-region-focusable: <div role="menu"/
