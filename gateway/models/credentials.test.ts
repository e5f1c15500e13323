import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { credentialFor, secretsOf } from "./credentials.ts"

const now = 1_000_000
const key = (name: string, provider = "acme") => ({ type: "api_key", provider, key: name })
const later = { cooldownUntil: now + 1 }

test.each<[string, object, object, string | undefined, string | undefined]>([
  [
    "the key that worked last",
    { profiles: { a: key("a"), b: key("b") }, lastGood: { acme: "b" } },
    {},
    "x",
    "b",
  ],
  [
    "the first key in the stored order",
    { profiles: { a: key("a"), b: key("b") }, order: { acme: ["b", "a"] } },
    {},
    "x",
    "b",
  ],
  ["no paused key", { profiles: { a: key("a"), b: key("b") } }, { a: later }, "x", "b"],
  [
    "no key of another provider",
    { profiles: { a: key("a", "other") }, lastGood: { acme: "a" } },
    {},
    "x",
    "x",
  ],
  [
    "the access token of a sign-in",
    { profiles: { a: { type: "oauth", provider: "acme", access: "token" } } },
    {},
    "minimax-oauth",
    "token",
  ],
  ["the value of an environment variable", {}, {}, "GATEWAY_TEST_KEY", "from the environment"],
  [
    "the value of a variable whose name was stored as the key",
    { profiles: { a: key("GATEWAY_TEST_KEY") } },
    {},
    "x",
    "from the environment",
  ],
  ["undefined without any key", {}, {}, undefined, undefined],
])("credentialFor returns %s", async (_name, profiles, usageStats, apiKey, expected) => {
  process.env.GATEWAY_TEST_KEY = "from the environment"
  expect(await find(profiles, usageStats, apiKey)).toBe(expected)
})

test("if all keys are paused, the error says when the first one works again", async () => {
  const [soon, muchLater] = [now + 60_000, now + 3_600_000]
  const pauses = {
    a: { disabledUntil: muchLater },
    b: { cooldownUntil: soon },
    c: { blockedUntil: muchLater },
  }
  const profiles = { a: key("a"), b: key("b"), c: key("c") }
  await expect(find({ profiles }, pauses)).rejects.toThrow(
    `The key of Acme is not used until ${new Date(soon).toLocaleString()}`,
  )
})

async function find(profiles: object, usageStats: object, apiKey?: string) {
  const folder = mkdtempSync(join(tmpdir(), "credentials-"))
  writeFileSync(join(folder, "auth-profiles.json"), JSON.stringify(profiles))
  writeFileSync(join(folder, "auth-state.json"), JSON.stringify({ usageStats }))
  try {
    const settings = {
      provider: "acme",
      name: "Acme",
      id: "m",
      entry: { apiKey },
      model: {},
      agentDir: folder,
    }
    const found = await credentialFor(settings, now)
    // Whatever is sent has to be masked in the provider's messages.
    if (found) expect(secretsOf(settings)).toContain(found)
    return found
  } finally {
    rmSync(folder, { recursive: true })
  }
}
