import type { Server } from "node:http"
import type { AddressInfo } from "node:net"
import { createAdaptorServer } from "@hono/node-server"
import { Hono } from "hono"
import { ZodError } from "zod"
import { addAccountRoutes } from "./account/account-routes"
import { FailureLimit } from "./account/failure-limit"
import { addLogInRoutes } from "./account/log-in-routes"
import { OneTimeSecrets } from "./account/one-time-secrets"
import { Passwords } from "./account/passwords"
import { addSecondFactorRoutes } from "./account/second-factor-routes"
import { Sessions } from "./account/sessions"
import { addSettingsRoutes } from "./account/settings-routes"
import { Users } from "./account/users"
import { Mailer } from "./mail/mailer"
import type { SmtpSettings } from "./mail/smtp"
import { Documents } from "./outline/documents"
import { addTrashRoutes } from "./outline/trash-routes"
import type { ServiceContext } from "./service-context"
import { mailInvitations } from "./sharing/invitation-mail"
import { addSharingRoutes } from "./sharing/sharing-routes"
import type { SignalConnection } from "./signals/signal-hub"
import { SignalHub } from "./signals/signal-hub"
import { openSignals, type SocketRequest, serveSignals } from "./signals/signal-socket"
import { openDataFolder } from "./storage/data-folder"
import { copyDaily } from "./storage/database-copies"
import { storageProblem } from "./storage/storage-problem"
import { addSyncRoutes } from "./sync/sync-routes"
import { addAccountPages } from "./web/account-pages"
import { addPageFiles } from "./web/page-files"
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
  /** Without a mail server, mails become files in the outbox. */
  smtp?: SmtpSettings | undefined
  keepEvents?: boolean | undefined
  now?: () => number
  /** How slow guessing a password is, as a power of two. Tests lower it. */
  passwordCost?: number | undefined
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
  const { port } = server.address() as AddressInfo
  context.address = options.address ?? `http://localhost:${port}`
  return {
    ...service,
    address: context.address,
    port,
    async close() {
      stopSignals()
      server.closeIdleConnections()
      await new Promise(resolve => {
        server.close(resolve)
        setTimeout(() => server.closeAllConnections(), 2000).unref()
      })
      await service.close()
    },
  }
}

async function build(options: ServiceOptions) {
  const { dataFolder, smtp, now = Date.now, log = () => {} } = options
  const folder = await openDataFolder(dataFolder, now)
  const documents: Documents = new Documents(folder.db, now, (effects, client) => {
    context.signals.publish(effects, client)
    try {
      if (effects.invitations.length) mailInvitations(context, effects)
    } catch (error) {
      // The change is stored. An error now would tell its page otherwise.
      log(`An invitation could not be mailed: ${describe(error)}`)
    }
  })
  const context: ServiceContext = {
    folder,
    now,
    address: options.address ?? "http://localhost",
    documents,
    users: new Users(folder.db, now),
    sessions: new Sessions(folder.db, now),
    secrets: new OneTimeSecrets(folder.db, now),
    passwords: new Passwords(options.passwordCost),
    failures: new FailureLimit(now),
    signals: new SignalHub((user, share) => documents.access(user, share)),
    mailer: new Mailer({ dataFolder, smtp, now, log }),
    keepEvents: options.keepEvents ?? false,
    log,
  }
  const app = buildApp(context, options)
  const stopCopies = copyDaily(folder.db, folder.path, now, error => log(`The daily copy failed: ${describe(error)}`))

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
    async close() {
      context.signals.close()
      await stopCopies()
      await context.mailer.close()
      folder.close()
    },
  }
  return { app, context, service }
}

/** An error for the log. Where text could not be read, the message would quote it, and it may be an item's. */
function describe(error: unknown): string {
  const { stack, message } = error as Error
  return storageProblem(error) ?? (error instanceof SyntaxError ? stack?.replace(message, "") : stack) ?? String(error)
}

function buildApp(context: ServiceContext, { pageFolder }: ServiceOptions): Hono {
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
  addTrashRoutes(routes)
  addSmallRoutes(routes)
  if (pageFolder) addPageFiles(routes, pageFolder)
  return app
}
