import { html } from "hono/html"
import type { GuideListing } from "../../doc/model/guide"
import { BUILD_VERSION } from "../../org/util/build"
import { page } from "../web/account-pages"
import { Refusal, type Routes } from "../web/routes"
import { examples } from "./examples"
import { templates } from "./templates"

/** In the order in which the page shows them. Only "pl" has any. */
const guidesOf = (nickname: string) => (nickname === "pl" ? [...templates, ...examples] : [])

const installedVersion = `Plorin ${BUILD_VERSION.formatted} is installed here. It runs in the desktop app and in any browser, also on a phone.`

/** Templates and examples. They come with the service, and everybody may read them. */
export function addGuideRoutes(routes: Routes): void {
  routes.open("get", "/api/g/:nickname", ({ c }) => {
    const nickname = c.req.param("nickname")!
    const data = guidesOf(nickname).map(({ steps: _, ...about }): GuideListing => ({ ...about, owner: { nickname } }))
    return { data }
  })

  routes.open("get", "/api/g/:nickname/:slug", ({ c }) => {
    const guide = guidesOf(c.req.param("nickname")!).find(({ slug }) => slug === c.req.param("slug"))
    if (!guide) throw new Refusal(404)
    return { data: guide.steps }
  })

  // The guides link here. Nothing is offered for download: whoever runs the service hands out the app.
  for (const path of ["/download", "/downloads"]) {
    routes.open("get", path, ({ c }) => page(c, "Apps", html`<p>${installedVersion}</p>`))
  }
}
