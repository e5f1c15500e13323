import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { startHttpService } from "../../../gateway/testing/services/http-service.ts"
import { startPlatform } from "../../../gateway/testing/services/platform.ts"
import { maskKnownSecrets } from "../../lumarix/mask-known-secrets.ts"
import { joinPlatformUrl, requestPlatformApi, requestPlatformApiJson } from "../../lumarix/platform-api.ts"
import { isPublicAuthPath, requestPublicAuth } from "./public-auth.ts"

const platform = await startPlatform()
const elsewhere = await startHttpService(() => ({ code: 200 }))
afterAll(() => {
  platform.close()
  elsewhere.close()
})
const { apiKey } = platform.person
beforeEach(() => vi.stubEnv("TESSRO_LUMARIX_BASE_URL", `${platform.url}/`))

test.each([
  ["/login", true],
  ["captchaImage?x=/../y", true],
  ["/getLoginToken/abc%2Bd", true],
  ["/getLoginTokens", false],
  ["/getInfo", false],
  ["/getLoginToken/../getInfo", false],
  ["/getLoginToken/%2e%2E/getInfo", false],
  ["/login/getLoginToken/a%2f..%5cb", false],
  ["/getLoginToken/.\t./getInfo", false],
])("whether a path can be requested without a key: %s", (path, expected) => {
  expect(isPublicAuthPath(path)).toBe(expected)
})

test.each([
  ["http://host/", "/prod-api/", "path?a=/b/", "http://host/prod-api/path?a=/b/"],
  ["http://host", "", "/path", "http://host/path"],
])("the parts of a URL are joined with one slash each: %s %s %s", (base, prefix, path, url) => {
  expect(joinPlatformUrl(base, prefix, path)).toBe(url)
})

test("an object is sent as JSON, other bodies unchanged, and the caller's headers take precedence", async () => {
  const form = new FormData()
  form.set("a", "b")
  await requestPlatformApi("/x", { apiKey, method: "POST", body: { a: 1 } })
  await requestPlatformApi("/x", { apiKey, method: "POST", body: form })
  const headers = { "content-type": "text/plain", accept: "*/*" }
  await requestPlatformApi("/x", { apiKey, method: "POST", body: { a: 1 }, headers })
  expect(platform.asked.slice(-3).map(({ headers }) => [headers["content-type"], headers.accept])).toEqual([
    ["application/json", "application/json"],
    [expect.stringContaining("multipart/form-data"), "application/json"],
    ["text/plain", "*/*"],
  ])
})

test("nothing is sent without a key or a base URL", async () => {
  const before = platform.asked.length
  await expect(requestPlatformApi("/getInfo")).rejects.toThrow("No LumarixAI API key configured")
  vi.stubEnv("TESSRO_LUMARIX_BASE_URL", "")
  await expect(requestPlatformApi("/getInfo", { apiKey })).rejects.toThrow("has no address for LumarixAI")
  expect(platform.asked.length).toBe(before)
})

test("a redirect never takes the key or the request to another host", async () => {
  const lead = (location: string) => () => new Response(null, { status: 307, headers: { location } })
  platform.respondWith("/moved", lead("/prod-api/getInfo"))
  expect(await requestPlatformApiJson("/moved", { apiKey })).toMatchObject({ code: 200 })
  platform.respondWith("/moved", lead(`${elsewhere.url}/getInfo`))
  await expect(requestPlatformApi("/moved", { apiKey })).rejects.toThrow("another address")
  platform.respondWith("/login", lead(`${elsewhere.url}/login`))
  expect(await requestPublicAuth({ path: "/login", method: "post", body: { password: "p" } })).toMatchObject({
    success: false,
    status: 0,
    error: expect.stringContaining("another address"),
  })
})

test("an error of the platform doesn't contain what was sent", async () => {
  platform.respondWith("/login", ({ body }) => ({
    status: 500,
    msg: `${body.password} and ${body.code} are wrong, 17 tries`,
    data: { error: { message: body.password } },
  }))
  const body = { username: "me", password: "p(a]ss", code: "7", uuid: "u" }
  expect(await requestPublicAuth({ path: "/login", method: "POST", body })).toEqual({
    success: false,
    status: 500,
    body: { msg: "*** and *** are wrong, 17 tries", data: { error: { message: "***" } } },
  })
  platform.respondWith("/x", () => ({ status: 500, msg: `Who is ${apiKey}?` }))
  await expect(requestPlatformApiJson("/x", { apiKey })).rejects.toThrow(
    'LumarixAI request failed (500): {"msg":"Who is ***?"}',
  )
  expect(maskKnownSecrets("state=a%2Fb", ["a/b"])).toBe("state=***")
})
