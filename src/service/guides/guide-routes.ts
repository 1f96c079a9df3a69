import { html } from "hono/html"
import type { GuideListing } from "../../doc/model/guide"
import { BUILD_VERSION } from "../../org/util/build"
import { page } from "../web/account-pages"
import { Refusal, type Routes } from "../web/routes"
import { examples } from "./examples"
import type { PublishedGuide } from "./published-guide"
import { templates } from "./templates"

/** By their owner's nickname, in the order in which the page shows them. */
const published = new Map<string, PublishedGuide[]>([["pl", [...templates, ...examples]]])

const installedVersion = `Plorin ${BUILD_VERSION.formatted} is installed here. It runs in the desktop app and in any browser, also on a phone.`

/** Templates and examples. They come with the service, and everybody may read them. */
export function addGuideRoutes(routes: Routes): void {
  routes.open("get", "/api/g/:nickname", ({ c }) => {
    const nickname = c.req.param("nickname")!
    const listed = ({ slug, title, description }: PublishedGuide): GuideListing => ({
      slug,
      title,
      description,
      owner: { nickname },
    })
    return { data: published.get(nickname)?.map(listed) ?? [] }
  })

  routes.open("get", "/api/g/:nickname/:slug", ({ c }) => {
    const guide = published.get(c.req.param("nickname")!)?.find(({ slug }) => slug === c.req.param("slug"))
    if (!guide) throw new Refusal(404)
    return { data: guide.steps }
  })

  // The guides link here. Nothing is offered for download: whoever runs the service hands out the app.
  for (const path of ["/download", "/downloads"]) {
    routes.open("get", path, ({ c }) => page(c, "Apps", html`<p>${installedVersion}</p>`))
  }
}
