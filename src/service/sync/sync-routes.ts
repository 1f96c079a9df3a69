/*
 * Serves the start-up data of a page and takes its pushes. The GET routes answer with the user's
 * own data, with the trees for a fresh page, or with one flat tree. A push first gets its reader,
 * a visitor with a link or a logged-in user, and is checked for size and shape before `exchange`
 * runs it. One map of failure counts, shared by all pushes, decides when a push that keeps failing
 * is stored in a folder and given up.
 */
import { createHash } from "node:crypto"
import { join } from "node:path"
import { z } from "zod"
import { linkPageUserData, noteFirstLoad, userData } from "../account/user-data"
import type { Reader } from "../outline/documents"
import { VISITOR } from "../outline/share-table"
import type { ServiceContext } from "../service-context"
import { enterLinkPage } from "../sharing/link-page"
import { userOf } from "../sharing/rights"
import { keepFile, timeInName } from "../storage/bounded-folder"
import { storageProblem } from "../storage/storage-problem"
import { isOthersPage, type OpenRequest, parseJson, Refusal, type Routes } from "../web/routes"
import { newClientId, startOfVisit, visitorClientId } from "./client-id"
import { exchange } from "./exchange"
import { flatTree } from "./flat-tree"
import { answerJson, initialData, linkPageData } from "./initial-data"
import { mostValues, readTrees, TooMuchError } from "./push-schema"

const mostFailures = 5
/** In characters. Form encoding may make nine of one, and the page counts before that. */
const largestPush = 16 * 2 ** 20
/**
 * Summed over all trees of one push. Going over it throws nothing here: `exchange` is told by
 * `isTooLarge`.
 */
const mostOperations = 20_000
/** In bytes, for all users together. */
const largestRejected = 128 * 2 ** 20

const exchangeForm = z.object({
  client_id: z.string().max(100),
  push_poll_id: z.string().min(1).max(100),
  push_poll_data: z.string(),
  timezone: z.string().max(100).optional(),
})

/** Start-up data and the exchange of changes. */
export function addSyncRoutes(routes: Routes): void {
  const { context } = routes
  // Lives in memory only, so a restart begins every count anew.
  const failures = new Map<string, number>()

  // The page goes on without a user only after 404. After any other failure it waits.
  routes.open("get", "/get_user_data", ({ c, session }) => {
    const user = session && !session.isPending ? context.users.byId(session.user) : undefined
    if (!user) throw new Refusal(404)
    return c.req.query("share_id") ? linkPageUserData(context, user) : userData(context, user)
  })

  routes.open("get", "/get_initialization_data", async request => {
    const { c } = request
    const shareId = c.req.query("share_id")
    if (shareId) {
      const { user, access } = enterLinkPage(context.documents, request, shareId)
      c.header("plclientid", user === VISITOR ? visitorClientId(context, access) : newClientId(user))
      return answerJson(c, linkPageData(context, user, access))
    }
    const { user } = routes.requireUser(request)
    c.header("plclientid", newClientId(user.id))
    return answerJson(c, await initialData(context, user, c.req.query("no_root_children") === "1", request.pause))
  })

  routes.user("get", "/get_tree_data", ({ c, user }) =>
    answerJson(c, [flatTree(context.documents, user, c.req.query("share_id"))]),
  )

  const answerPush = (request: OpenRequest): object | Promise<object> => {
    const { form, linkToken } = request
    // A page that started as a visitor's stays one, also after somebody has logged in with this browser.
    if (form.share_id && linkToken && !form.crosscheck_user_id) {
      return pushAndPoll(context, { user: VISITOR, linkToken }, request, failures)
    }
    const id = userOf(request)
    const user = id === undefined ? undefined : context.users.byId(id)
    if (!user || isOthersPage(form, user)) return { logged_out: true }
    return pushAndPoll(context, { user: user.id }, request, failures)
  }
  routes.open("post", "/push_and_poll", answerPush, 6 * largestPush)
}

async function pushAndPoll(
  context: ServiceContext,
  reader: Reader,
  { form, pause }: OpenRequest,
  failures: Map<string, number>,
): Promise<object> {
  const fields = exchangeForm.parse(form)
  const { push_poll_id: pushId, push_poll_data: body } = fields
  const pageShare = form.share_id || undefined
  // `answerPush` makes somebody a visitor only if the form names a share, so `pageShare!` below is
  // never undefined.
  const isVisitor = reader.user === VISITOR
  // Before anything is read or kept in `rejected`: so far this may be anybody.
  const visited = isVisitor ? context.documents.pageAccess(reader, pageShare!) : undefined
  if (isVisitor && !visited) {
    return { results: [{ share_id: pageShare, error: "shared_project_does_not_exist" }] }
  }
  if (body.length > largestPush) throw new Refusal(413)
  const trees = readTrees(parseJson(body, mostValues))
  // A visitor's right was checked for the page's own share alone, so no other tree may come along.
  if (isVisitor && (trees.length > 1 || trees.some(tree => tree.share_id !== pageShare))) throw new Refusal(403)

  const count = trees.reduce((sum, { operations }) => sum + (operations?.length ?? 0), 0)
  const isTooLarge = count > mostOperations
  // Before the push: an error after it would ask for a push again that is stored.
  const user = pageShare ? undefined : context.users.byId(reader.user)
  if (user) {
    const { timezone } = fields
    if (timezone && timezone !== user.timezone) context.users.update(user.id, { timezone })
    noteFirstLoad(context, user)
  }
  // With the user in the key, equal push ids of two users are counted apart.
  const pushKey = `${reader.user} ${pushId}`
  const keepBody = (reason: string) => {
    const name = keepRejected(context, reader.user, pushId, body)
    context.log(`A push of user ${reader.user} ${reason}. It lies in rejected/${name}.`)
  }
  try {
    const reply = await exchange(context.documents, {
      ...reader,
      pageShare,
      client: fields.client_id,
      visitStart: visited ? startOfVisit(context, visited, fields.client_id) : 0,
      pushId,
      isRedo: form.is_redo === "true",
      trees,
      isTooLarge,
      longestRun: context.longestRun,
      pause,
      keepBody: () => keepBody("held something too large"),
      // Throwing here leaves the push with the page, while returning gives it up after its body is
      // kept.
      refuse(error) {
        // A full disk says nothing about the push: the page keeps it and tries until there is room.
        if (isBusy(error) || storageProblem(error)) throw error
        const tries = (failures.get(pushKey) ?? 0) + 1
        // Bounds the map. The count of this push was read before, so it survives the clearing,
        // while other pushes start again from zero.
        if (failures.size > 1000) failures.clear()
        failures.set(pushKey, tries)
        // These errors come from the content of the push, which would fail the same way next time,
        // so the first one is final. For others, tries 1 to 4 throw and the fifth keeps the body.
        const isFinal = error instanceof z.ZodError || error instanceof SyntaxError || error instanceof TooMuchError
        if (!isFinal && tries < mostFailures) throw error
        keepBody(`could not be run: ${describe(error as Error)}`)
      },
    })
    failures.delete(pushKey)
    return reply
  } catch (error) {
    // `refuse` rethrows a busy database before it counts, so waiting for a lock never uses up the
    // tries of a push.
    if (isBusy(error)) return { results: [], push_lock_timeout: true }
    throw error
  }
}

/**
 * The prefix also covers SQLite's extended codes, such as SQLITE_BUSY_SNAPSHOT.
 */
const isBusy = (error: unknown) => !!(error as { code?: string }).code?.startsWith("SQLITE_BUSY")

function keepRejected({ folder, now }: ServiceContext, user: number, pushId: string, body: string): string {
  const digest = createHash("sha256").update(`${pushId}\n${body}`).digest("hex").slice(0, 12)
  const name = `${timeInName(now())}-user-${user}-${digest}.json`
  // Reads the user back out of the file name: `-user-42-` gives "42". The format of `name` above
  // and this pattern must change together.
  const groupOf = (file: string) => /-user-(-?\d+)-/.exec(file)?.[1]
  keepFile({ path: join(folder.path, "rejected"), largest: largestRejected, groupOf }, name, body)
  return name
}

/** What went wrong, without what stood there. */
function describe(error: Error): string {
  if (error instanceof TooMuchError) return error.message
  // The message of a `SyntaxError` may quote the text that failed to parse, so only the name of
  // such an error is logged.
  if (!(error instanceof z.ZodError)) return error.name
  return error.issues.map(issue => `${issue.code} at ${issue.path.join(".")}`).join(", ")
}
