import type { Server } from "node:http"
import { type AddressInfo, createServer } from "node:net"
import { join } from "node:path"
import { createAdaptorServer } from "@hono/node-server"
import { Hono } from "hono"
import { ZodError } from "zod"
import { LONGEST_REQUEST_MS } from "../org/util/file-limits"
import type { PageSettings } from "../org/util/global-settings"
import { addAccountRoutes } from "./account/account-routes"
import { removeDoomedFiles } from "./account/delete-account"
import { addLogInRoutes } from "./account/log-in-routes"
import { OneTimeSecrets } from "./account/one-time-secrets"
import { Passwords } from "./account/passwords"
import { RateLimit } from "./account/rate-limit"
import { addSecondFactorRoutes } from "./account/second-factor-routes"
import { Sessions } from "./account/sessions"
import { addSettingsRoutes } from "./account/settings-routes"
import { Users } from "./account/users"
import { addBackupRoutes } from "./backups/backup-routes"
import { Backups } from "./backups/backups"
import { DailyJobs } from "./daily-jobs"
import { addFileRoutes } from "./files/file-routes"
import { FileStore } from "./files/file-store"
import { addGuideRoutes } from "./guides/guide-routes"
import { Mailer } from "./mail/mailer"
import type { SmtpSettings } from "./mail/smtp"
import { Documents } from "./outline/documents"
import { showListsAgain } from "./outline/outline-transaction"
import { addTrashRoutes } from "./outline/trash-routes"
import { addPageFiles } from "./page-files"
import type { ServiceContext } from "./service-context"
import { mailInvitations, mailWaitingInvitations } from "./sharing/invitation-mail"
import { addLinkPage } from "./sharing/link-page"
import { addNotifyRoutes } from "./sharing/notify-routes"
import { addSharingRoutes } from "./sharing/sharing-routes"
import { type SignalConnection, SignalHub } from "./signals/signal-hub"
import { openSignals, type SocketRequest, serveSignals } from "./signals/signal-socket"
import { openMark } from "./storage/cloud-drive"
import { openDataFolder } from "./storage/data-folder"
import { copyDatabase, copyMark } from "./storage/database-copies"
import { storageProblem } from "./storage/storage-problem"
import { mailSummaries } from "./summary/daily-summary"
import { shortenLogs } from "./sync/shorten-logs"
import { addSyncRoutes } from "./sync/sync-routes"
import { addAccountPages } from "./web/account-pages"
import { MainThread } from "./web/main-thread"
import { Refusal, Routes } from "./web/routes"
import { addSmallRoutes } from "./web/small-routes"

export { FolderInUseError, StartError } from "./storage/data-folder"

export interface ServiceOptions {
  /** Holds everything that the service stores. One service at a time works on it. */
  dataFolder: string
  /** The public address, when it isn't this machine's own. */
  address?: string | undefined
  /** The built page, for browsers. */
  pageFolder?: string | undefined
  pageSettings?: PageSettings | undefined
  /** Without a mail server, mails become files in the outbox. */
  smtp?: SmtpSettings | undefined
  /** Where the users' backups go, when not into the data folder. */
  backupFolder?: string | undefined
  /** In bytes: the files that one user may store. */
  fileBudget?: number | undefined
  keepEvents?: boolean | undefined
  now?: () => number
  /** How slow guessing a password is, as a power of two. Tests lower it. */
  passwordCost?: number | undefined
  /** After how many milliseconds a push is taken in smaller parts. Tests lower it. */
  longestRun?: number | undefined
  log?: (message: string) => void
}

export interface Service {
  address: string
  /** Answers a request within this process. */
  request(request: Request): Promise<Response>
  /** Opens a line for signals within this process. A number is the status with which it is refused. */
  openSignals(
    request: SocketRequest,
    line: Pick<SignalConnection, "send" | "close">,
  ): { send(text: string): void; close(): void } | number
  /** Runs the jobs that are still due today, without waiting for their hour. */
  runDailyJobs(): Promise<void>
  /** Its database was replaced while it was open. To go on with the new one, the service must be closed and started. */
  isReplaced(): boolean
  close(): Promise<void>
}

/** The service without a port: pages in the same process talk to it directly. */
export async function createService(options: ServiceOptions): Promise<Service> {
  return (await build(options)).service
}

/** The service at a port of this machine; 0 takes a free one. */
export async function startService(options: ServiceOptions & { port: number }): Promise<Service & { port: number }> {
  const { app, context, service } = await build(options)
  const server = createAdaptorServer({ fetch: app.fetch }) as Server
  server.requestTimeout = LONGEST_REQUEST_MS
  server.on("connection", () => context.thread.noteArrival())
  const stopSignals = serveSignals(context, server)
  try {
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject)
      server.listen(options.port, "localhost", resolve)
    })
  } catch (error) {
    await service.close()
    throw error
  }
  const { port, family } = server.address() as AddressInfo
  // "localhost" may have two addresses. Proxies try both, and keep away for a while from one that doesn't answer.
  const other = createServer({ allowHalfOpen: true, noDelay: true }, socket => server.emit("connection", socket))
  await new Promise(resolve => {
    other.on("error", resolve).listen(port, family === "IPv6" ? "127.0.0.1" : "::1", () => resolve(undefined))
  })
  // Browsers leave out the port that is the protocol's own.
  context.address = options.address ?? new URL(`http://localhost:${port}`).origin
  return {
    ...service,
    address: context.address,
    port,
    async close() {
      stopSignals()
      server.closeIdleConnections()
      setTimeout(() => server.closeAllConnections(), 2000).unref()
      await Promise.all([server, other].map(listener => new Promise(resolve => listener.close(resolve))))
      await service.close()
    },
  }
}

async function build(options: ServiceOptions) {
  const { dataFolder, smtp, now = Date.now, log = () => {} } = options
  const folder = await openDataFolder(dataFolder, now, log)
  const documents: Documents = new Documents(folder.db, now, (effects, client) => {
    context.signals.publish(effects, client)
    try {
      if (effects.invitations.length) mailInvitations(context, effects)
    } catch (error) {
      // The change is stored. An error now would tell its page otherwise.
      log(`An invitation could not be mailed: ${describe(error)}`)
    }
  })
  const thread = new MainThread()
  const context: ServiceContext = {
    folder,
    now,
    address: options.address ?? "http://localhost",
    documents,
    users: new Users(folder.db, now),
    sessions: new Sessions(folder.db, now),
    secrets: new OneTimeSecrets(folder.db, now),
    passwords: new Passwords(options.passwordCost),
    failures: new RateLimit(now, 5, 900_000),
    signals: new SignalHub(
      (reader, share) => documents.pageAccess(reader, share),
      document => thread.pause(`signals of ${document}`),
    ),
    thread,
    mailer: new Mailer({ dataFolder, smtp, now, log }),
    daily: new DailyJobs(folder.db, now, (name, error) => log(`The daily ${name} failed: ${describe(error)}`)),
    backups: new Backups(options.backupFolder ?? join(dataFolder, "backups"), documents),
    files: new FileStore(folder, options.fileBudget ?? 20e9),
    keepEvents: options.keepEvents ?? false,
    longestRun: options.longestRun ?? 700,
    log,
  }
  if (folder.db.pragma("application_id", { simple: true }) === copyMark) {
    documents.change(undefined, effects => {
      showListsAgain(documents, effects, null)
      folder.db.pragma(`application_id = ${openMark}`)
    })
  }
  // In its own time: a start waits for nothing.
  removeDoomedFiles(folder).catch(error => log(`Files of deleted accounts could not be removed: ${describe(error)}`))
  context.daily.add("copy", (_time, ending) => copyDatabase(folder.db, folder.path, now(), ending))
  context.daily.add("summary", () => mailSummaries(context))
  context.daily.add("mail of waiting invitations", () => mailWaitingInvitations(context), true)
  context.daily.add("shortening of logs", time => shortenLogs(folder.db, time))
  context.daily.add("removal of old log-ins", time => {
    context.sessions.removeOld(time)
    context.secrets.removeOld(time)
  })
  const app = buildApp(context, options)

  const service: Service = {
    address: context.address,
    request: async request => app.fetch(request),
    openSignals(request, line) {
      const connection = openSignals(context, request, line)
      if (typeof connection === "number") return connection
      return {
        send: text => context.signals.receive(connection, text),
        close: () => context.signals.disconnect(connection),
      }
    },
    runDailyJobs: () => context.daily.runDue(),
    isReplaced: folder.isReplaced,
    async close() {
      context.signals.close()
      await context.daily.stop()
      await context.mailer.close()
      await folder.close()
    },
  }
  return { app, context, service }
}

/** An error for the log. Where text could not be read, the message would quote it, and it may be an item's. */
function describe(error: unknown): string {
  const { stack, message } = error as Error
  return storageProblem(error) ?? (error instanceof SyntaxError ? stack?.replace(message, "") : stack) ?? String(error)
}

function buildApp(context: ServiceContext, { pageFolder, pageSettings }: ServiceOptions): Hono {
  const app = new Hono({ strict: false })
  app.onError((error, c) => {
    if (error instanceof Refusal) return c.json(error.body, error.status)
    if (error instanceof ZodError) return c.json({ error: "bad_request" }, 400)
    context.log(`${c.req.method} ${c.req.path.split("/")[1]} failed: ${describe(error)}`)
    return c.json({ error: "internal" }, 500)
  })
  app.notFound(c => c.json({ error: "not_found" }, 404))

  const routes = new Routes(app, context)
  addSyncRoutes(routes)
  addLogInRoutes(routes)
  addSecondFactorRoutes(routes)
  addSettingsRoutes(routes)
  addAccountRoutes(routes)
  addAccountPages(routes)
  addSharingRoutes(routes)
  addNotifyRoutes(routes)
  addTrashRoutes(routes)
  addBackupRoutes(routes)
  addFileRoutes(routes)
  addSmallRoutes(routes)
  addGuideRoutes(routes)
  if (pageFolder) addLinkPage(routes, pageFolder, pageSettings)
  if (pageFolder) addPageFiles(routes, pageFolder, pageSettings)
  return app
}
