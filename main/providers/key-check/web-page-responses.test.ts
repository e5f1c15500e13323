import { readFileSync } from "node:fs"
import { afterAll, expect, test, vi } from "vitest"
import { startProvider } from "../../../gateway/testing/provider.ts"
import { validateApiKey } from "../check-key.ts"
import { listProviderVendors } from "../vendors.ts"

const provider = await startProvider({ status: 200, message: "" })
afterAll(() => provider.close())

const page = (status: number) => ({
  status,
  message: "<!doctype html><title>Access denied. Category: Generative AI</title>",
  headers: { "content-type": "text/html" },
})

test.each([
  ["anthropic", 403, { obstacle: "blocked" }],
  ["google", 403, { obstacle: "blocked" }],
  ["openai", 403, { obstacle: "blocked" }],
  ["openai", 200, { obstacle: "blocked" }],
  ["openai", 401, { authFailure: true }],
  ["custom", 200, { obstacle: "webPage" }],
  ["custom", 403, { authFailure: true }],
])("a web page from %s with status %d doesn't make a key valid", async (vendor, status, result) => {
  provider.play(page(status))
  for (const name of ["OPENAI", "ANTHROPIC", "GOOGLE"]) vi.stubEnv(`TESSRO_${name}_URL`, provider.url)
  const own = { baseUrl: `${provider.url.replace("127.0.0.1", "localhost")}/v1` }
  const check = await validateApiKey(vendor, "sk-0123456789", vendor === "custom" ? own : {})
  expect(check).toMatchObject({ valid: false, ...result })
  expect(Boolean(check.authFailure)).toBe("authFailure" in result)
})

test("the gateway knows the hosts of all vendors", () => {
  vi.unstubAllEnvs()
  const known = readFileSync("gateway/models/hosted-services.ts", "utf8")
  const vendors = listProviderVendors().filter(({ id }) => id !== "ollama")
  const hosts = vendors.map(({ providerConfig }) => URL.parse(providerConfig?.baseUrl ?? "")?.host)
  expect(hosts.filter(host => !known.includes(`"${host}"`))).toEqual([])
})
