import { writeFileSync } from "node:fs"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startGateway, type TestGateway } from "../testing/gateway.ts"

let gateway: TestGateway

beforeAll(async () => {
  gateway = await startGateway({ config: { channels: { line: { enabled: true } } } })
  const schedule = { kind: "every", everyMs: 3_600_000 }
  const payload = { kind: "agentTurn", message: "Read the news" }
  await gateway.call("cron.add", { name: "News <img src=x>", schedule, payload })
})
afterAll(() => gateway.remove())

const open = (path: string, token?: string) =>
  fetch(`http://127.0.0.1:${gateway.port}${path}`, {
    headers: token === undefined ? {} : { Authorization: `Bearer ${token}` },
  })

test("with the token, the page shows the channels and the tasks", async () => {
  const response = await open("/content/", "secret")
  const text = await response.text()
  expect(response.status).toBe(200)
  expect(text).toContain("This gateway has no client for LINE")
  expect(text).toContain("News &lt;img src=x&gt;")
})

test("the dreaming page shows the diary and the memory, with escaped HTML", async () => {
  const begin = "<!-- brantlix:dreaming:diary:start -->"
  writeFileSync(
    gateway.path("workspace", "DREAMS.md"),
    `# Dreams\n${begin}\n---\n\n*2026-04-02*\n\nMet <Anna>\n`,
  )
  writeFileSync(gateway.path("workspace", "MEMORY.md"), "- Tea, no sugar")
  const text = await (await open("/content/dreaming", "secret")).text()
  expect(text).toContain("<small>2026-04-02</small>")
  expect(text).toContain("Met &lt;Anna&gt;</div>")
  expect(text).toContain("- Tea, no sugar")
  expect(text).not.toMatch(/# Dreams|brantlix:/)
})

test.each(["/content/", "/content/dreaming"])(
  "%s returns 401 and no data without the right token",
  async path => {
    for (const token of [undefined, "", "wrong"]) {
      const response = await open(path, token)
      expect(response.status).toBe(401)
      expect(await response.text()).not.toMatch(/Version|Diary|Tea/)
    }
  },
)

test("no page can be embedded in a frame", async () => {
  for (const path of ["/", "/dreaming", "/content/", "/nowhere"]) {
    const { headers } = await open(path, "secret")
    expect(headers.get("x-frame-options")).toBe("DENY")
    expect(headers.get("content-security-policy")).toContain("frame-ancestors 'none'")
  }
})
