import { once } from "node:events"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { type ScriptedResponse, startProvider } from "../../../gateway/testing/provider.ts"
import { getDefaultProviderAccountId, getProviderAccount } from "../accounts/account-records.ts"
import { getApiKey, getProviderSecret, storeApiKey } from "../accounts/provider-secrets.ts"
import { providersHome } from "../testing/providers-home.ts"
import { outcomeOf, signInService } from "../testing/sign-in-service.ts"
import { BrowserOAuth } from "./browser-oauth.ts"
import { readPastedCode } from "./pasted-code.ts"

const home = providersHome()
const service = await startProvider({ status: 500, message: "" })
const { opened, recordEvents } = signInService(service.url)
beforeEach(() => void service.requests.splice(0))
afterAll(() => service.close())

const json = (status: number, body: object): ScriptedResponse => ({
  status,
  message: JSON.stringify(body),
  headers: { "content-type": "application/json" },
})
const claims = { email: "me@example.org", "https://api.openai.com/auth": { chatgpt_account_id: "me" } }
const accessToken = `head.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.sign`
const tokens = json(200, { access_token: accessToken, refresh_token: "refresh", expires_in: 3600 })

async function takePort(): Promise<{ server: Server; port: number }> {
  const server = createServer().listen(0, "127.0.0.1")
  await once(server, "listening")
  return { server, port: (server.address() as AddressInfo).port }
}

async function freePort(): Promise<number> {
  const { server, port } = await takePort()
  server.close()
  return port
}

/** Starts a sign-in, or restarts the given one, and waits until the user's browser is opened. */
async function start({
  port = 0,
  manualCodeDelayMs = 60_000,
  signIn = undefined as BrowserOAuth | undefined,
} = {}) {
  port ||= await freePort()
  signIn ??= new BrowserOAuth({ port, manualCodeDelayMs })
  const events = recordEvents(signIn)
  opened.length = 0
  signIn.startFlow("openai", {})
  await expect.poll(() => opened).toHaveLength(1)
  const query = new URL(opened[0]!).searchParams
  const callback = async (fields: Record<string, string>, path = "/auth/callback") =>
    (await fetch(`http://127.0.0.1:${port}${path}?${new URLSearchParams(fields)}`)).text()
  return {
    signIn,
    events,
    port,
    callback,
    state: query.get("state")!,
    redirectUri: query.get("redirect_uri")!,
  }
}

test("the browser's callback completes the sign-in, and the account becomes the default", async () => {
  storeApiKey("openai", "sk-key")
  service.play(tokens)
  const { signIn, events, callback, state, port, redirectUri } = await start()
  expect(redirectUri).toBe(`http://localhost:${port}/auth/callback`)
  for (const path of ["/favicon.ico", "//"]) {
    expect(await callback({ code: "stolen", state }, path)).toBe("Not found")
  }
  expect(await callback({ code: "stolen", state: "other" })).toBe("State mismatch")
  expect(await callback({ state })).toBe("Missing authorization code")
  const outcome = outcomeOf(signIn)
  expect(await callback({ code: "good", state })).toContain("Return to Tessro")
  expect(await outcome).toBe("openai-codex")

  expect(Object.fromEntries(new URLSearchParams(service.requests[0]!.body))).toMatchObject({
    code: "good",
    client_id: "tessro",
    code_verifier: expect.stringMatching(/^[\w-]{43}$/),
    redirect_uri: redirectUri,
  })
  expect(getProviderAccount("openai-codex")).toMatchObject({
    vendorId: "openai",
    authMode: "oauth_browser",
    label: "OpenAI Codex",
    model: "gpt-5.5",
    metadata: { email: "me@example.org" },
  })
  expect(getProviderSecret("openai-codex")).toMatchObject({ accessToken, subject: "me" })
  expect(getDefaultProviderAccountId()).toBe("openai-codex")
  expect(home.config().agents.defaults.model.primary).toBe("openai-codex/gpt-5.5")
  expect(getApiKey("openai")).toBe("sk-key")
  expect(events).toEqual([["oauth:success", { provider: "openai", accountId: "openai-codex" }]])
  await expect(callback({ code: "late", state })).rejects.toThrow()
})

test.each(["callback", "pasted URL"])(
  "after the user was offered to paste the code, a %s still completes the sign-in",
  async way => {
    service.play(tokens)
    const { signIn, events, callback, state, redirectUri } = await start({ manualCodeDelayMs: 1 })
    await expect.poll(() => events).toMatchObject([["oauth:code", { mode: "manual" }]])
    expect(signIn.submitManualCode("  ")).toBe(false)
    const outcome = outcomeOf(signIn)
    if (way === "callback") await callback({ code: "good", state })
    else expect(signIn.submitManualCode(`${redirectUri}?code=good&state=${state}`)).toBe(true)
    expect(await outcome).toBe("openai-codex")
    expect(signIn.submitManualCode("good")).toBe(false)
  },
)

test("if the port is in use, the user can paste the code immediately", async () => {
  const { server, port } = await takePort()
  const { signIn, events } = await start({ port })
  await expect
    .poll(() => events)
    .toEqual([
      [
        "oauth:code",
        {
          provider: "openai",
          mode: "manual",
          authorizationUrl: opened[0],
          message: expect.stringContaining(`port ${port} is in use`),
        },
      ],
    ])
  const outcome = outcomeOf(signIn)
  signIn.submitManualCode("good#wrong-state")
  expect(await outcome).toBe("OpenAI OAuth state mismatch")
  server.close()
})

test("a rejected sign-in fails with the provider's reason", async () => {
  const refused = await start()
  const refusal = outcomeOf(refused.signIn)
  await refused.callback({ error: "access_denied", state: refused.state })
  expect(await refusal).toBe("OpenAI refused the sign-in: access_denied")

  service.play(json(400, { error: "invalid_grant" }))
  const late = await start()
  const failure = outcomeOf(late.signIn)
  late.signIn.submitManualCode("old")
  expect(await failure).toBe('OpenAI token exchange failed (400): {"error":"invalid_grant"}')
})

test("a cancelled sign-in releases its port, stores nothing and emits no event", async () => {
  const first = await start()
  const second = await start({ signIn: first.signIn, port: first.port })
  expect(await second.callback({ code: "good", state: first.state })).toBe("State mismatch")
  second.signIn.stopFlow()
  await expect(second.callback({ code: "good", state: second.state })).rejects.toThrow()
  expect(second.events).toEqual([])
  expect(service.requests).toEqual([])
})

test("signing in fails while the application isn't registered", async () => {
  vi.stubEnv("TESSRO_OPENAI_CLIENT_ID", "")
  const signIn = new BrowserOAuth()
  const outcome = outcomeOf(signIn)
  signIn.startFlow("openai", {})
  expect(await outcome).toContain("not registered")
})

test.each([
  ["http://localhost:1455/auth/callback?code=a&state=b", { code: "a", state: "b" }],
  ["localhost:1455/auth/callback?code=a&state=b", { code: "a", state: "b" }],
  [" ?state=b&code=a", { code: "a", state: "b" }],
  ["a#b", { code: "a", state: "b" }],
  ["a", { code: "a" }],
])("extracts the code from %s", (text, code) => {
  expect(readPastedCode(text)).toEqual(code)
})
