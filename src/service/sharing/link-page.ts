import { readFileSync } from "node:fs"
import { join as joinPath } from "node:path"
import type { Context } from "hono"
import { html } from "hono/html"
import type { UserId } from "../../doc/model/item-record"
import { contentPolicy } from "../../org/util/content-policy"
import type { PageSettings } from "../../org/util/global-settings"
import type { Access, Documents } from "../outline/documents"
import { VISITOR } from "../outline/share-table"
import { page } from "../web/account-pages"
import { type OpenRequest, Refusal, type Routes, sessionTokens } from "../web/routes"
import { findToken, join, mayAccept } from "./join"
import { userOf } from "./rights"

/**
 * Serves the outliner at the address of a link or an invitation, with the shared list as its whole outline. Nobody joins
 * here, since mail scanners and other sites open addresses too: the page does that when it asks for the list.
 */
export function addLinkPage(routes: Routes, pageFolder: string, settings: PageSettings = {}): void {
  const { documents, sessions, users } = routes.context

  routes.open("get", "/s/:slug/:token", ({ c }) => {
    const token = c.req.param("token")!
    const found = findToken(documents, token)
    const user = userIn(c)
    if (!found) return notShared(c, user)
    const { share, invitation } = found
    const hasAccess = user !== undefined && documents.pageAccess({ user }, share.id) !== undefined
    // Without a session an invitation leads to the log-in screen: it may be this person's own.
    const mayJoin = invitation ? !user || mayAccept(documents, user, share, invitation, token) : share.linkOn
    return hasAccess || mayJoin ? outliner(c, share.id, token) : notShared(c, user)
  })

  routes.open("get", "/s/:share", ({ c }) => {
    const shareId = c.req.param("share")!
    const user = userIn(c)
    // Whether there is such a share is told only after the log-in.
    return user === undefined || documents.pageAccess({ user }, shareId) ? outliner(c, shareId) : notShared(c, user)
  })

  const userIn = (c: Context) => userOf({ session: sessions.find(sessionTokens(c.req.header("cookie"))) })

  async function outliner(c: Context, shareId: string, token?: string) {
    const globals = {
      PROJECT_TREE_DATA_URL_PARAMS: { share_id: shareId },
      LINK_TOKEN: token,
      FULL_OFFLINE_ENABLED: false,
    }
    const script = `<script>Object.assign(globalThis, ${JSON.stringify(globals).replaceAll("<", "\\u003c")})</script>`
    // The end of the head comes after global-settings.js and before the page's modules run.
    const text = readFileSync(joinPath(pageFolder, "index.html"), "utf8").replace("</head>", () => `${script}</head>`)
    return c.html(text, 200, {
      ...secretAddress,
      "content-security-policy": await contentPolicy(text, settings.outsideScripts),
      "x-content-type-options": "nosniff",
      "x-frame-options": "DENY",
    })
  }

  async function notShared(c: Context, user: UserId | undefined) {
    const account = user && users.byId(user)
    const loggedIn =
      account &&
      html`<p>You are logged in as ${account.newEmail ?? account.email}. To use another account, log out and open this page
        again.</p>`
    const content = html`<p>The link may have been turned off, or the invitation belongs to another account.</p>
      ${loggedIn}<p><a href="/">Go to Plorin</a></p>`
    const answer = await page(c, "You can't open this list", content, 404)
    for (const [name, value] of Object.entries(secretAddress)) answer.headers.set(name, value)
    return answer
  }
}

/**
 * The list that a link's page asks for, and as whom. A user who is logged in joins it by the page's token. Somebody who
 * isn't gets 401 unless the token is a link's: after logging in, an invitation or an earlier visit may let them in.
 */
export function enterLinkPage(
  documents: Documents,
  request: OpenRequest,
  shareId: string,
): { user: UserId; access: Access } {
  const { linkToken } = request
  const user = userOf(request) ?? VISITOR
  if (user !== VISITOR) joinByPage(documents, user, linkToken, shareId)
  const access = documents.pageAccess({ user, linkToken }, shareId)
  if (!access) throw new Refusal(user === VISITOR ? 401 : 404)
  return { user, access }
}

/** A token counts only for the share that the page names, so it can't be guessed here without knowing that. */
export function joinByPage(documents: Documents, user: UserId, token: string | undefined, shareId: string): void {
  if (token && findToken(documents, token)?.share.id === shareId) join(documents, user, token)
}

/** The address holds the token. */
const secretAddress = { "referrer-policy": "strict-origin", "cache-control": "no-store", "x-robots-tag": "noindex" }
