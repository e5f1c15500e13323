import { once } from "node:events"
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { credentialFor } from "./credentials.ts"

const state = mkdtempSync(join(tmpdir(), "sign-ins-"))
const now = 1_000_000_000_000
const minute = 60_000

let answer: { status?: number; body: object } = { body: {} }
const asked: string[] = []
const service = createServer(async (request, response) => {
  let text = ""
  for await (const chunk of request) text += chunk
  asked.push(text)
  response.writeHead(answer.status ?? 200, { "content-type": "application/json" })
  response.end(JSON.stringify(answer.body))
})

beforeAll(async () => {
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  service.listen(0, "127.0.0.1")
  await once(service, "listening")
})
afterAll(() => {
  vi.unstubAllEnvs()
  service.close()
  rmSync(state, { recursive: true })
})
beforeEach(() => void asked.splice(0))

const file = (agent: string) => join(state, "agents", agent, "agent", "auth-profiles.json")
const profileOf = (agent: string) => JSON.parse(readFileSync(file(agent), "utf8")).profiles["acme:default"]

/**
 * Stores the credentials of two agents that share a sign-in, and of one with another. Returns a function that gets the
 * first agent's access token.
 */
function signIn(fields: object) {
  const tokenUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}/token`
  const shared = {
    type: "oauth",
    provider: "acme",
    access: "old",
    refresh: "used up",
    email: "me@example.org",
  }
  for (const [agent, refresh] of Object.entries({ main: "used up", second: "used up", other: "another" })) {
    mkdirSync(join(state, "agents", agent, "agent"), { recursive: true })
    const profile = { ...shared, refresh, tokenUrl, clientId: "tessro", ...fields }
    writeFileSync(file(agent), JSON.stringify({ version: 1, profiles: { "acme:default": profile }, mine: 1 }))
  }
  const agentDir = join(state, "agents", "main", "agent")
  return () => credentialFor({ provider: "acme", name: "Acme", id: "m", entry: {}, model: {}, agentDir }, now)
}

test("an expiring sign-in is refreshed once, for all agents that share it", async () => {
  answer = { body: { access_token: "new", refresh_token: "next", expires_in: 3600 } }
  const credential = signIn({ expires: now + 4 * minute })
  expect(await Promise.all([credential(), credential()])).toEqual(["new", "new"])
  expect(asked).toEqual(["grant_type=refresh_token&refresh_token=used+up&client_id=tessro"])
  const renewed = { access: "new", refresh: "next", expires: now + 60 * minute, email: "me@example.org" }
  expect([profileOf("main"), profileOf("second")]).toEqual([
    expect.objectContaining(renewed),
    expect.objectContaining(renewed),
  ])
  expect(profileOf("other")).toMatchObject({ access: "old", refresh: "another" })
  expect(await credential()).toBe("new")
  expect(asked).toHaveLength(1)
})

test("a refresh response can have an absolute expiry time, and no new refresh token", async () => {
  answer = { body: { status: "success", access_token: "new", expired_in: now + 90 * minute } }
  expect(await signIn({ expires: now - minute })()).toBe("new")
  expect(profileOf("main")).toMatchObject({ refresh: "used up", expires: now + 90 * minute })
})

const again = "Sign in to Acme again"
test.each<[string, object, typeof answer, string]>([
  ["is valid for more than 5 minutes isn't refreshed", { expires: now + 6 * minute }, { body: {} }, "old"],
  [
    "an older version has stored has to be repeated",
    { expires: now, tokenUrl: undefined },
    { body: {} },
    again,
  ],
  [
    "is rejected has to be repeated",
    { expires: now + minute },
    { status: 400, body: { error: "invalid_grant" } },
    again,
  ],
  ["is rejected with status 200 has to be repeated", { expires: now }, { body: { status: "error" } }, again],
  [
    "is still valid is used while the service is unavailable",
    { expires: now + minute },
    { status: 503, body: {} },
    "old",
  ],
  [
    "has expired fails while the service is unavailable",
    { expires: now },
    { status: 503, body: {} },
    "The sign-in to Acme could not be renewed: its service does not answer",
  ],
])("a sign-in that %s", async (_name, fields, reply, expected) => {
  answer = reply
  expect(await signIn(fields)().catch(error => error.message)).toBe(expected)
  expect(profileOf("main")).toMatchObject({ access: "old", refresh: "used up" })
})
