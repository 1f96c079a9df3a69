import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type IncomingHttpHeaders, request, type Server } from "node:http"
import { createServer as createSecureServer, globalAgent } from "node:https"
import { type AddressInfo, connect } from "node:net"
import { networkInterfaces, tmpdir } from "node:os"
import { join } from "node:path"
import tls from "node:tls"
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { WebSocket, WebSocketServer } from "ws"
import { createPageServer, runOnFirstAvailablePort } from "./page-server"

const PUBLIC = "https://plorin.test"
const temporary = mkdtempSync(join(tmpdir(), "plorin-page-"))
// Where the program lies says nothing about its files.
const folder = join(temporary, "assets")
let service: Server
let server: Server
let port: number

beforeAll(async () => {
  mkdirSync(join(folder, "page", "assets"), { recursive: true })
  writeFileSync(join(folder, "page", "index.html"), "<title>Page</title>")
  writeFileSync(join(folder, "page", "assets", "a.js"), "1")
  writeFileSync(join(folder, "secret.txt"), "secret")
  service = createServer((incoming, response) => {
    let body = ""
    incoming.on("data", part => {
      body += part
    })
    incoming.on("end", () => {
      const { origin, cookie, host } = incoming.headers
      response.setHeader("set-cookie", ["a=1", "b=2"])
      if (incoming.url === "/moved") response.setHeader("location", `${PUBLIC}/login/`)
      response.end(JSON.stringify({ path: incoming.url, origin, cookie, host, body }))
    })
  })
  const sockets = new WebSocketServer({ server: service })
  sockets.on("connection", (socket, { headers }) => {
    socket.on("message", text => socket.send(`${headers.origin} ${text}`))
  })
  await new Promise<void>(resolve => service.listen(0, "localhost", resolve))
  const address = `http://localhost:${(service.address() as AddressInfo).port}`
  server = createPageServer({ folder: join(folder, "page"), service: address, publicAddress: PUBLIC })
  port = await runOnFirstAvailablePort(server, [0])
})

afterAll(() => {
  for (const each of [server, service]) {
    each.close()
    each.closeAllConnections()
  }
  rmSync(temporary, { recursive: true })
})

function ask(path: string, { method = "GET", headers = {}, body = "", host = "127.0.0.1" } = {}) {
  return new Promise<{ status?: number; headers: IncomingHttpHeaders; text: string }>((resolve, reject) => {
    const asked = request({ host, port, path, method, headers: { host: `localhost:${port}`, ...headers } }, answer => {
      let text = ""
      answer.on("data", part => {
        text += part
      })
      answer.on("end", () => resolve({ status: answer.statusCode, headers: answer.headers, text }))
    })
    asked.on("error", reject)
    asked.end(body)
  })
}

test("the page's own files come from its folder and from nowhere else", async () => {
  expect((await ask("/?x=1")).text).toContain("Page")
  expect((await ask("/")).headers["content-security-policy"]).toContain("script-src 'self';")
  expect((await ask("/")).headers["cache-control"]).toBe("no-cache")
  expect((await ask("/assets/a.js")).headers["cache-control"]).toContain("immutable")
  expect(await ask("/", { headers: { range: "bytes=1-2" } })).toMatchObject({
    status: 206,
    text: (await ask("/")).text.slice(1, 3),
  })
  expect((await ask("/global-settings.js")).text).toContain(`"PUBLIC_URL": "${PUBLIC}"`)
  for (const path of ["/assets/../../secret.txt", "/assets/%2e%2e/%2e%2e/secret.txt", "/media/none.png", "/assets/%"]) {
    expect((await ask(path)).status).toBe(404)
  }
})

test("all else goes to the service, which sees its own address as the origin", async () => {
  const origin = `http://localhost:${port}`
  const { headers, text } = await ask("/push?a=1", {
    method: "POST",
    headers: { origin, cookie: "sid=1" },
    body: "x=1",
  })
  const { port: servicePort } = service.address() as AddressInfo
  expect(JSON.parse(text)).toEqual({
    path: "/push?a=1",
    origin: PUBLIC,
    cookie: "sid=1",
    host: `localhost:${servicePort}`,
    body: "x=1",
  })
  expect(headers["set-cookie"]).toEqual(["a=1", "b=2"])
  expect((await ask("/moved")).headers.location).toBe("/login/")
  // Such a path would lead to another host if it were resolved as an address.
  expect(JSON.parse((await ask("//elsewhere.test/x")).text).path).toBe("//elsewhere.test/x")
})

const navigation = (to: string) => ({
  "sec-fetch-site": "same-site",
  "sec-fetch-mode": "navigate",
  "sec-fetch-dest": to,
})

test("another page may link to ours, but not frame it", async () => {
  expect((await ask("/?a", { headers: navigation("document") })).status).toBe(200)
  expect((await ask("/?a", { headers: navigation("iframe") })).status).toBe(403)
})

test.each([
  { name: "another local page", headers: { origin: "http://localhost:3000" } },
  { name: "a sandboxed page", headers: { origin: "null" } },
  { name: "a name that was pointed at this machine", headers: { host: "evil.test" } },
  { name: "a picture on another page", headers: { "sec-fetch-site": "cross-site", "sec-fetch-mode": "no-cors" } },
  { name: "a link on another page", headers: navigation("document") },
  { name: "a frame of another page", headers: navigation("iframe") },
])("nothing is forwarded for $name", async ({ headers }) => {
  expect((await ask("/get_settings", { headers })).status).toBe(403)
})

test("sockets reach the service, those of other pages don't", async () => {
  const open = (origin: string) => new WebSocket(`ws://localhost:${port}/signals`, { origin })
  const socket = open(`http://localhost:${port}`)
  const answer = new Promise(resolve => socket.on("message", data => resolve(String(data))))
  socket.on("open", () => socket.send("hello"))
  expect(await answer).toBe(`${PUBLIC} hello`)
  socket.close()

  const foreign = open("http://evil.test")
  await expect(new Promise((resolve, reject) => foreign.on("open", resolve).on("error", reject))).rejects.toThrow()
})

test("without the service the page sees a dead network, not an answer", async () => {
  const alone = createPageServer({ folder, service: "http://localhost:1", publicAddress: PUBLIC })
  const at = await runOnFirstAvailablePort(alone, [0])
  await expect(fetch(`http://localhost:${at}/ping`)).rejects.toThrow()
  alone.close()
})

test("a certificate of one's own is accepted when the system trusts it, else the terminal says what to do", async () => {
  const own = createSecureServer({ key, cert }, (_request, response) => response.end("pong"))
  await new Promise<void>(resolve => own.listen(0, "localhost", resolve))
  const said = vi.spyOn(console, "error").mockReturnValue()
  const ping = async () => {
    const service = `https://localhost:${(own.address() as AddressInfo).port}`
    const alone = createPageServer({ folder, service, publicAddress: service })
    const at = await runOnFirstAvailablePort(alone, [0])
    onTestFinished(() => void alone.close())
    return (await fetch(`http://localhost:${at}/ping`)).text()
  }
  const { getCACertificates } = tls as { getCACertificates?: unknown }
  onTestFinished(() => {
    Object.assign(tls, { getCACertificates })
    globalAgent.options.secureContext = undefined
    said.mockRestore()
    own.close()
    own.closeAllConnections()
  })
  await expect(ping()).rejects.toThrow()
  expect(said.mock.calls.join()).toMatch(/certificate.* in NODE_EXTRA_CA_CERTS/)
  Object.assign(tls, { getCACertificates: (kind: string) => (kind === "system" ? [cert] : []) })
  expect(await ping()).toBe("pong")
})

test("it takes the next port when one is busy, and answers to this machine only", async () => {
  const next = createServer()
  expect(await runOnFirstAvailablePort(next, [port, 0])).not.toBe(port)
  next.close()
  await expect(runOnFirstAvailablePort(createServer(), [port])).rejects.toThrow("All tried ports are already in use")

  const outside = Object.values(networkInterfaces())
    .flat()
    .find(address => address && !address.internal && address.family === "IPv4")
  if (outside) await expect(ask("/", { host: outside.address })).rejects.toThrow("ECONNREFUSED")
})

test("a request that announces a trailer is forwarded like any other", async () => {
  const socket = connect(port, "127.0.0.1")
  socket.write(
    `GET /ping HTTP/1.1\r\nHost: localhost:${port}\r\nTrailer: x\r\nExpect: 100-continue\r\nConnection: close\r\n\r\n`,
  )
  expect((await socket.toArray()).join("")).toContain('"path":"/ping"')
})

test("a port that the system keeps for itself leads to the next", async () => {
  const other = createServer()
  vi.spyOn(other, "listen").mockImplementationOnce(() => {
    other.emit("error", Object.assign(new Error("permission denied"), { code: "EACCES" }))
    return other
  })
  expect(await runOnFirstAvailablePort(other, [1, 0])).toBeGreaterThan(1)
  other.close()
})

/** For "localhost", signed by itself. */
const cert = `-----BEGIN CERTIFICATE-----
MIIBXjCCAQSgAwIBAgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhv
c3QwIBcNMDAwMTAxMDAwMDAwWhgPMjEwMDAxMDEwMDAwMDBaMBQxEjAQBgNVBAMM
CWxvY2FsaG9zdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABFyqwax/RU8eLw6O
y2hCl6Pf/Lecr3+bZCUYmKYC+PDHvQYtHfz5ns00NxWRUlwom0RvdtmGbXl0nfLY
K+iswjSjRTBDMBQGA1UdEQQNMAuCCWxvY2FsaG9zdDAMBgNVHRMEBTADAQH/MB0G
A1UdDgQWBBSnvTi6mg4KhsvXQaJMxk1cGL6IuDAKBggqhkjOPQQDAgNIADBFAiEA
mN2nUGj2JpBuFm1qGffSiXeDlH0jgu+nh+W/iv55MKkCIFDjuX0EsEXY5COhRXlt
ATIc5H5RNUhZZI08DlkG6S4T
-----END CERTIFICATE-----`
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgSut6IlOrUJ+e0xXK
3/7puweF03308+fXco017+Vvx32hRANCAARcqsGsf0VPHi8OjstoQpej3/y3nK9/
m2QlGJimAvjwx70GLR38+Z7NNDcVkVJcKJtEb3bZhm15dJ3y2CvorMI0
-----END PRIVATE KEY-----`
