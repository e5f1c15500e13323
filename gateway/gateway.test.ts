import { createHash, generateKeyPairSync, sign } from "node:crypto"
import { once } from "node:events"
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { describe, expect, test } from "vitest"
import { WebSocket } from "ws"
import { ended, start } from "./testing/chat.ts"
import { runCommand } from "./testing/command-line.ts"
import { openSocket } from "./testing/socket.ts"

const ui = { id: "gateway-client", mode: "ui" }
const auth = { token: "secret" }

describe("a connection", () => {
  test("is refused without the token, and can't call methods before it is accepted", async () => {
    const { port } = await start()
    const { ask } = await openSocket(port)
    expect((await ask("1", "health")).error?.message).toBe("connect first")
    expect((await ask("2", "connect", { client: ui, auth: { token: "guessed" } })).error?.message).toBe(
      "gateway token mismatch",
    )
    expect((await ask("3", "connect", { client: ui })).ok).toBe(false)
    expect((await ask("4", "connect", { client: ui, auth })).ok).toBe(true)
    expect((await ask("5", "health")).ok).toBe(true)
  })

  test("uses a token that the process list doesn't show", async () => {
    const { pid } = await start()
    const commandLine = readFileSync(`/proc/${pid}/cmdline`, "utf8")
    expect(commandLine).toContain("--token")
    expect(commandLine).not.toContain("secret")
  })

  test("from a web page is refused unless its origin is allowed", async () => {
    const origin = "http://good.example"
    const { port } = await start({ config: { gateway: { controlUi: { allowedOrigins: [origin] } } } })
    const opens = async (from: string) => {
      const socket = new WebSocket(`ws://127.0.0.1:${port}/ws`, { origin: from })
      return await once(socket, "open").then(
        () => true,
        () => false,
      )
    }
    expect(await opens("http://bad.example")).toBe(false)
    expect(await opens(origin)).toBe(true)
  })

  test("is closed after an invalid message, unless it was accepted before", async () => {
    const { port, call } = await start()
    const stranger = await openSocket(port)
    stranger.socket.send("{")
    expect(await stranger.closed).toBe(1008)
    const flood = await openSocket(port)
    flood.socket.send(Buffer.alloc(8 * 1024 * 1024))
    expect(await flood.closed).toBe(1006)

    const { ask, socket } = await openSocket(port)
    await ask("1", "connect", { client: ui, auth })
    for (const nonsense of ["{", "7", "[]", "null", '{"type":"req"}', Buffer.from([0, 255])])
      socket.send(nonsense)
    expect((await ask("2", 7)).error?.message).toContain('"method"')
    expect((await ask("3", "no.such")).error?.message).toBe("unknown method: no.such")
    expect((await ask("4", "chat.history", { sessionKey: 5 })).error?.message).toContain('"sessionKey"')
    expect((await ask("5", "chat.history", { sessionKey: "agent:../../x:main" })).error?.message).toContain(
      "Invalid",
    )
    await expect(call("health")).resolves.toMatchObject({ status: "ok" })
  })

  test("from a device needs a signature for this connection, and from a web page also a pairing", async () => {
    const { port } = await start()
    const { privateKey, publicKey } = generateKeyPairSync("ed25519")
    const raw = publicKey.export({ format: "der", type: "spki" }).subarray(-32)
    const id = createHash("sha256").update(raw).digest("hex")
    const request = (client: typeof ui, nonce: string) => {
      const signed = `v2|${id}|${client.id}|${client.mode}|operator|operator.admin|1767225600000|secret|${nonce}`
      const signature = sign(null, Buffer.from(signed), privateKey).toString("base64url")
      const device = { id, publicKey: raw.toString("base64url"), signature, signedAt: 1767225600000, nonce }
      return { client, auth, role: "operator", scopes: ["operator.admin"], device }
    }

    const application = await openSocket(port)
    const stale = await application.ask("1", "connect", request(ui, "another nonce"))
    expect(stale.error?.message).toBe("device signature is not for this connection")
    const forged = request(ui, application.nonce)
    forged.scopes = ["more.rights"]
    expect((await application.ask("2", "connect", forged)).error?.message).toBe(
      "device signature is not valid",
    )
    expect((await application.ask("3", "connect", request(ui, application.nonce))).ok).toBe(true)

    const page = { id: "brantlix-control-ui", mode: "web" }
    const stranger = await openSocket(port)
    expect((await stranger.ask("1", "connect", request(page, stranger.nonce))).error?.message).toBe(
      "pairing required",
    )
    const list = (await application.ask("4", "device.pair.list", {})).payload
    const [pending] = list!.pending as { requestId: string; clientId: string }[]
    expect(pending?.clientId).toBe("brantlix-control-ui")
    const withoutDevice = await openSocket(port)
    await withoutDevice.ask("1", "connect", { client: ui, auth })
    const approval = { requestId: pending?.requestId }
    expect((await withoutDevice.ask("2", "device.pair.approve", approval)).ok).toBe(false)
    expect((await application.ask("5", "device.pair.approve", { requestId: "__proto__" })).ok).toBe(false)
    expect((await application.ask("6", "device.pair.approve", approval)).ok).toBe(true)
    expect((await stranger.ask("2", "connect", request(page, stranger.nonce))).ok).toBe(true)
  })
})

describe("the gateway", () => {
  test("applies changed settings on SIGUSR1 without a restart", async () => {
    const gateway = await start({ config: { agents: { list: [{ id: "main", name: "Before" }] } } })
    const workspace = gateway.path("a new agent's workspace")
    gateway.configure({ agents: { list: [{ id: "main", name: "After", workspace }] } })
    process.kill(gateway.pid, "SIGUSR1")
    await gateway.event("health")
    const agents = async () => (await gateway.call("status")).agents
    await expect.poll(agents, { timeout: 20_000 }).toEqual([{ id: "main", name: "After" }])
    await gateway.until(() => existsSync(workspace), "the workspace")
  })

  test("starts with an invalid proxy setting, and warns about it", async () => {
    const gateway = await start({ env: { HTTP_PROXY: "127.0.0.1:7890" } })
    expect(gateway.stderr()).toContain("No proxy is used")
  })

  test("ends without errors on the shutdown call, and removes run/gateway.json", async () => {
    const gateway = await start()
    await gateway.call("shutdown")
    await gateway.until(() => !existsSync(gateway.path("run", "gateway.json")), "the end")
    expect(gateway.stderr()).toBe("")
  })

  test("exits if its port is taken, and creates nothing in the home folder", async () => {
    const first = await start()
    const home = mkdtempSync(join(tmpdir(), "gateway-"))
    const second = await runCommand(home, "gateway", "--port", String(first.port), "--token", "other")
    expect(second).toMatchObject({ code: 1, stderr: `Port ${first.port} is already in use\n` })
    expect(existsSync(join(home, ".brantlix"))).toBe(false)
    rmSync(home, { recursive: true })
    await expect(first.call("health")).resolves.toBeTruthy()
  })

  test("starts with the last valid settings if the file is corrupt, and doctor names the line", async () => {
    const before = await start({ config: { agents: { list: [{ id: "main", name: "Good" }] } } })
    const { home, path } = before
    await before.end()
    const broken = '{\n  "gateway": { "auth": { "token": sk-secret } }\n}'
    writeFileSync(path("brantlix.json"), broken)

    const gateway = await start({ home })
    expect((await gateway.call("status")).agents).toEqual([{ id: "main", name: "Good" }])
    expect(gateway.stderr()).toMatch(/line 2 column 35/)
    expect(gateway.stderr()).not.toMatch(/secret|invalid config|config invalid|unrecognized key/i)
    expect(readFileSync(path("brantlix.json"), "utf8")).toBe(broken)

    expect(await runCommand(home, "doctor")).toMatchObject({
      code: 1,
      stdout: expect.stringContaining("line 2"),
    })
    expect(await runCommand(home, "doctor", "--fix", "--yes", "--non-interactive")).toMatchObject({ code: 0 })
    expect(await runCommand(home, "doctor")).toMatchObject({ code: 0, stdout: "No problems found\n" })
  })

  test("refuses to start with unknown settings until doctor --fix has removed them", async () => {
    const home = mkdtempSync(join(tmpdir(), "gateway-"))
    const first = await start({ home })
    await first.end()
    const guild = { channels: { "42": { allow: false } } }
    const config = { tessroPrivate: {}, channels: { discord: { guilds: { "7": guild } } }, mine: 1 }
    first.configure(config)

    const refused = await runCommand(home, "gateway", "--port", "0", "--token", "x")
    expect(refused.code).toBe(1)
    expect(refused.stderr).toContain('Config invalid: unrecognized key "tessroPrivate"')
    expect(await runCommand(home, "doctor", "--fix", "--yes", "--non-interactive")).toMatchObject({ code: 0 })
    expect(JSON.parse(readFileSync(first.path("brantlix.json"), "utf8"))).toEqual({
      channels: { discord: { guilds: { "7": { channels: { "42": { enabled: false } } } } } },
      mine: 1,
    })
    expect(JSON.parse(readFileSync(first.path("brantlix.json.before-fix"), "utf8"))).toEqual(config)
  })
})

test("chat.send emits the events of a run in order, each with the whole text so far", async () => {
  const steps = [
    { text: "One " },
    { waitMs: 200 },
    { text: "two." },
    { tool: { name: "write", input: { path: "new.txt", content: "x" } } },
    { text: "End." },
  ]
  const gateway = await start({ turns: [steps] })
  const { call, event, events } = gateway
  const sessionKey = "agent:main:main"
  const sent = { sessionKey, message: "Go", deliver: false, idempotencyKey: "run-1" }
  expect(await call("chat.send", sent)).toMatchObject({ runId: "run-1", status: "accepted" })
  expect(await call("chat.send", sent)).toMatchObject({ runId: "run-1", status: "accepted" })
  // The last event of a run, so all others have arrived.
  await ended(gateway, "run-1")
  const end = await event("agent", ({ data }) => data.phase === "completed")
  expect(end.data).toEqual({ phase: "completed", endedAt: expect.any(Number), origin: "chat" })
  const patch = await event("agent", ({ stream }) => stream === "patch")
  expect(patch.data).toMatchObject({ added: 1, modified: 0, deleted: 0 })
  const counts = events.flatMap(one => (one.event === "health" ? [one.payload.activeRuns] : []))
  expect(counts).toEqual([0, 1, 0])

  const chat = events.flatMap(one => (one.event === "chat" ? [one.payload] : []))
  expect(chat.map(({ seq }) => seq)).toEqual(chat.map((_, index) => index + 1))
  const states = chat.map(({ state, message }) => [state, message?.role, message?.content[0]?.text])
  expect(states).toEqual([
    ["started", undefined, undefined],
    ["delta", "assistant", "One "],
    ["delta", "assistant", "One two."],
    ["final", "assistant", "One two."],
    ["final", "toolResult", expect.any(String)],
    ["delta", "assistant", "End."],
    ["final", "assistant", "End."],
  ])
  const { messages } = await call("chat.history", { sessionKey, limit: 200, maxChars: 500_000 })
  const finals = chat.filter(({ state }) => state === "final")
  expect(messages.slice(1)).toEqual(finals.map(({ message }) => message))
})
