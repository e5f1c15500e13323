import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { scrubStaleMediaMarkers } from "./scrub-media-markers.ts"
import { messageLine, testSessions } from "./testing/test-sessions.ts"

const key = "agent:main:one"

test.each([
  ["Look\n[media attached: /a/b.png]\n", "Look"],
  ["Look\n [Media attached 1/2: C:\\a.png] ", "Look\n [Media attached 1/2: C:\\a.png] "],
  ["Look\n [media attached 1/2: C:\\a.png] \nand this", "Look\nand this"],
  ["[media attached: media://inbound/a]\nLook", "Look"],
  ["Look\n[media attached: https://a.b/c.png]", "Look\n[media attached: https://a.b/c.png]"],
  ["Look [media attached: /a.png]", "Look [media attached: /a.png]"],
])("scrubbing media markers turns %j into %j", async (text, scrubbed) => {
  const before = messageLine({ role: "user", content: text, own: 1 })
  const { at } = testSessions({ "sessions.json": { [key]: "abc" }, "abc.jsonl": before })
  expect(await scrubStaleMediaMarkers(key)).toBe(text === scrubbed ? 0 : 1)
  expect(readFileSync(at("abc.jsonl"), "utf8")).toBe(messageLine({ role: "user", content: scrubbed, own: 1 }))
})

test("only the user's messages are scrubbed, and no file without a marker is changed", async () => {
  const marked = "Look\n[media attached: /a.png]"
  const agent = messageLine({ role: "assistant", content: marked })
  const blocks = (text: string) => ({
    role: "user",
    content: [
      { type: "image", data: "x" },
      { type: "text", text },
    ],
  })
  const untouched = "no json [media attached: /a.png]\r\n\r\n"
  const { at } = testSessions(
    {
      "sessions.json": { [key]: "abc", "agent:main:two": "two", "agent:main:gone": "gone" },
      "abc.jsonl": agent + untouched + messageLine(blocks(marked)),
      "two.jsonl": untouched,
    },
    { stateDir: "state-dir" },
  )
  expect(await scrubStaleMediaMarkers(key)).toBe(1)
  expect(readFileSync(at("abc.jsonl"), "utf8")).toBe(
    agent + untouched.replaceAll("\r", "") + messageLine(blocks("Look")),
  )
  expect(await scrubStaleMediaMarkers("agent:main:two")).toBe(0)
  expect(readFileSync(at("two.jsonl"), "utf8")).toBe(untouched)
  expect(await scrubStaleMediaMarkers("agent:main:gone")).toBe(0)
  expect(await scrubStaleMediaMarkers("agent:../main:one")).toBe(0)
})
