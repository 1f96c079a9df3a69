import { createHash } from "node:crypto"
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { z } from "zod"
import { generateRandomId } from "../../org/util/random-id"
import { noteFirstLoad, userData } from "../account/user-data"
import type { User } from "../account/users"
import type { ServiceContext } from "../service-context"
import { storageProblem } from "../storage/storage-problem"
import { type Form, type OpenRequest, parseJson, Refusal, type Routes } from "../web/routes"
import { type ExchangeRequest, exchange } from "./exchange"
import { flatTree } from "./flat-tree"
import { initialData } from "./initial-data"
import { type PushedTree, pushedTrees } from "./push-schema"

const mostFailures = 5
/** In characters. Form encoding may make nine of one, and the page counts before that. */
const largestPush = 32 * 2 ** 20
const mostOperations = 20_000

const exchangeForm = z.object({
  client_id: z.string().max(100),
  push_poll_id: z.string().min(1).max(100),
  push_poll_data: z.string(),
  timezone: z.string().max(100).optional(),
})

/** Start-up data and the exchange of changes. */
export function addSyncRoutes(routes: Routes): void {
  const { context } = routes
  const failures = new Map<string, number>()

  // The page goes on without a user only after 404. After any other failure it waits.
  routes.open("get", "/get_user_data", ({ c, session }) => {
    refuseSharedMain(c.req.query("share_id"))
    const user = session && !session.isPending ? context.users.byId(session.user) : undefined
    if (!user) throw new Refusal(404)
    return userData(context, user)
  })

  routes.user("get", "/get_initialization_data", ({ c, user }) => {
    refuseSharedMain(c.req.query("share_id"))
    // A page of another user can't pass this id off as its own: the signals' door reads the number in it.
    c.header("plclientid", `${user.id}x${generateRandomId(16)}`)
    return c.body(initialData(context, user, c.req.query("no_root_children") === "1"), 200, json)
  })

  routes.user("get", "/get_tree_data", ({ c, user }) =>
    c.body(flatTree(context.documents, user, c.req.query("share_id")), 200, json),
  )

  const answerPush = ({ form, session }: OpenRequest): object => {
    if (!session || session.isPending) return { logged_out: true }
    if (form.crosscheck_user_id && form.crosscheck_user_id !== String(session.user)) return { logged_out: true }
    const user = context.users.byId(session.user)
    if (!user) return { logged_out: true }
    refuseSharedMain(form.share_id)
    return pushAndPoll(context, user, form, failures)
  }
  routes.open("post", "/push_and_poll", answerPush, 3 * largestPush)
}

const json = { "content-type": "application/json" }

function refuseSharedMain(shareId: string | undefined) {
  if (shareId) throw new Refusal(404)
}

function pushAndPoll(context: ServiceContext, user: User, form: Form, failures: Map<string, number>): object {
  const fields = exchangeForm.parse(form)
  const trees = pushedTrees.parse(parseJson(fields.push_poll_data))
  const request = {
    user: user.id,
    client: fields.client_id,
    pushId: fields.push_poll_id,
    isRedo: form.is_redo === "true",
    trees,
    keepBody: () => {
      const name = keepRejected(context, user.id, fields.push_poll_id, fields.push_poll_data)
      context.log(`A push of user ${user.id} held something too large and lies in rejected/${name}.`)
    },
  }
  const count = trees.reduce((sum, { operations }) => sum + (operations?.length ?? 0), 0)
  if (count > mostOperations || (count && fields.push_poll_data.length > largestPush)) {
    return reject(context, request, fields.push_poll_data, "it is too large")
  }
  // Before the push: an error after it would ask for a push again that is stored.
  if (fields.timezone && fields.timezone !== user.timezone) context.users.update(user.id, { timezone: fields.timezone })
  noteFirstLoad(context, user)
  const pushKey = `${user.id} ${fields.push_poll_id}`
  try {
    const reply = exchange(context.documents, request)
    failures.delete(pushKey)
    return reply
  } catch (error) {
    if ((error as { code?: string }).code?.startsWith("SQLITE_BUSY")) return { results: [], push_lock_timeout: true }
    // A full disk says nothing about the push: the page keeps it and tries until there is room.
    if (storageProblem(error) || !count) throw error
    const tries = (failures.get(pushKey) ?? 0) + 1
    if (failures.size > 1000) failures.clear()
    failures.set(pushKey, tries)
    const isMalformed = error instanceof z.ZodError || error instanceof SyntaxError
    if (!isMalformed && tries < mostFailures) throw error
    return reject(
      context,
      request,
      fields.push_poll_data,
      error instanceof z.ZodError ? describe(error) : (error as Error).name,
    )
  }
}

const hasOperations = ({ operations }: PushedTree) => !!operations?.length

/**
 * The page sends fewer operations at a time then, and drops one that fails alone. So they are kept here first. Its other
 * trees are still served.
 */
function reject(context: ServiceContext, request: ExchangeRequest, body: string, reason: string) {
  const name = keepRejected(context, request.user, request.pushId, body)
  context.log(`A push of user ${request.user} could not be run and lies in rejected/${name}: ${reason}`)
  const { results } = exchange(context.documents, {
    ...request,
    trees: request.trees.map(tree => (hasOperations(tree) ? { ...tree, operations: [] } : tree)),
  })
  return {
    results: results.map((result, index) => {
      const tree = request.trees[index]!
      if (!hasOperations(tree)) return result
      return { ...(tree.share_id && { share_id: tree.share_id }), error: "invalid_operations" }
    }),
  }
}

function keepRejected({ folder, now }: ServiceContext, user: number, pushId: string, body: string): string {
  const rejected = join(folder.path, "rejected")
  mkdirSync(rejected, { recursive: true, mode: 0o700 })
  const time = new Date(now()).toISOString().replaceAll(":", "-").slice(0, -1)
  const digest = createHash("sha256").update(`${pushId}\n${body}`).digest("hex").slice(0, 12)
  const name = `${time}-user-${user}-${digest}.json`
  writeFileSync(join(rejected, name), body, { mode: 0o600, flush: true })
  return name
}

/** Where the form was wrong, without what stood there. */
const describe = (error: z.ZodError) => error.issues.map(issue => `${issue.code} at ${issue.path.join(".")}`).join(", ")
