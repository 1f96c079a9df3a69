import type { GuideListing } from "../../doc/model/guide"
import { Refusal, type Routes } from "../web/routes"
import type { PublishedGuide } from "./published-guide"
import { templates } from "./templates"

/** By their owner's nickname, in the order in which the page shows them. */
const published = new Map<string, PublishedGuide[]>([["pl", [...templates]]])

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
}
