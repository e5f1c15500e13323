import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { text } from "node:stream/consumers"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { getDefaultProviderAccountId, getProviderAccount } from "../accounts/account-records.ts"
import { getProviderSecret } from "../accounts/provider-secrets.ts"
import { syncProviderAuth } from "../gateway-files/sync-credentials.ts"
import { providersHome } from "../testing/providers-home.ts"
import { outcomeOf, signInService } from "../testing/sign-in-service.ts"
import { DeviceOAuth } from "./device-oauth.ts"

/**
 * What the fake of MiniMax's service sends. Each request for tokens gets the next of `polls`, and the last one is
 * repeated.
 */
const script = { code: {} as object, polls: [] as { status?: number; body: object | string }[] }
const requests: Record<string, string>[] = []
const service = createServer(async (request, response) => {
  const fields = Object.fromEntries(new URLSearchParams(await text(request)))
  requests.push(fields)
  if (request.url!.endsWith("/oauth/code")) {
    response.end(JSON.stringify({ state: fields.state, ...script.code }))
    return
  }
  const { status = 200, body } = script.polls.length > 1 ? script.polls.shift()! : script.polls[0]!
  response.writeHead(status).end(typeof body === "string" ? body : JSON.stringify(body))
}).listen(0, "127.0.0.1")
await once(service, "listening")
afterAll(() => void service.close())

const home = providersHome()
const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
const { opened, recordEvents } = signInService(address)
const pending = { body: { status: "pending" } }
const tokens = { status: "success", access_token: "access", refresh_token: "refresh", expired_in: 5000 }
beforeEach(() => {
  requests.length = 0
  const expired_in = Date.now() + 60_000
  script.code = { user_code: "ABCD-1", verification_uri: "https://m.example/device", interval: 1, expired_in }
})

test("approving the shown code completes the sign-in, and the account becomes the default", async () => {
  script.polls = [pending, { body: { ...tokens, resource_url: "api.m.example/v1" } }]
  const signIn = new DeviceOAuth()
  const events = recordEvents(signIn)
  const outcome = outcomeOf(signIn)
  signIn.startFlow("minimax-portal-cn", undefined, { label: "Mine" })
  expect(await outcome).toBe("minimax-portal-cn")
  const shown = { userCode: "ABCD-1", verificationUri: "https://m.example/device", expiresIn: 300 }
  expect(events[0]).toEqual(["oauth:code", { provider: "minimax-portal-cn", ...shown }])
  expect(events).toHaveLength(2)
  expect(opened).toEqual(["https://m.example/device"])
  expect(requests).toMatchObject([
    { client_id: "tessro", code_challenge_method: "S256" },
    { user_code: "ABCD-1" },
    { code_verifier: expect.stringMatching(/^[\w-]{43}$/) },
  ])
  expect(getProviderAccount("minimax-portal-cn")).toMatchObject({
    label: "Mine",
    authMode: "oauth_device",
    baseUrl: "https://api.m.example/anthropic",
    model: "MiniMax-M2.7",
  })
  expect(getProviderSecret("minimax-portal-cn")).toMatchObject({ accessToken: "access", expiresAt: 5000 })
  expect(getDefaultProviderAccountId()).toBe("minimax-portal-cn")
  expect(home.config().agents.defaults.model.primary).toBe("minimax-portal/MiniMax-M2.7")
})

test("the tokens are refreshed in the region where the user has signed in", async () => {
  vi.stubEnv("TESSRO_MINIMAX_CN_URL", `${address}/cn`)
  script.polls = [{ body: tokens }]
  const signIn = new DeviceOAuth()
  const outcome = outcomeOf(signIn)
  signIn.startFlow("minimax-portal", "cn", {})
  expect(await outcome).toBe("minimax-portal")
  await syncProviderAuth()
  const profile = home.credentials().profiles["minimax-portal:default"]
  expect(profile).toMatchObject({ tokenUrl: `${address}/cn/oauth/token`, clientId: "tessro" })
})

test.each([
  [{ error: "not today", user_code: "" }, [], "not today"],
  [{ verification_uri: "file:///etc/passwd" }, [], "incomplete payload"],
  [{ state: "another" }, [], "MiniMax OAuth state mismatch"],
  [{ expired_in: 1 }, [], "timed out before authorization completed"],
  [{}, [{ status: 400, body: { base_resp: { status_msg: "code expired" } } }], "code expired"],
  [{}, [{ body: "" }], "failed to parse response"],
  [{}, [{ body: { ...tokens, refresh_token: undefined } }], "incomplete token payload"],
])("a sign-in with the code %o and the responses %o fails with the reason", async (code, polls, reason) => {
  Object.assign(script.code, code)
  script.polls = polls
  const signIn = new DeviceOAuth()
  const outcome = outcomeOf(signIn)
  signIn.startFlow("minimax-portal", undefined, {})
  expect(await outcome).toContain(reason)
  expect(getProviderAccount("minimax-portal")).toBeNull()
})

test("a cancelled sign-in stores nothing, and emits no more events", async () => {
  script.polls = [pending]
  const signIn = new DeviceOAuth()
  const events = recordEvents(signIn)
  signIn.startFlow("minimax-portal", undefined, {})
  await expect.poll(() => requests.length).toBeGreaterThan(1)
  signIn.stopFlow()
  script.polls = [{ body: tokens }]
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(events.map(([event]) => event)).toEqual(["oauth:code"])
  expect(getProviderAccount("minimax-portal")).toBeNull()
})
