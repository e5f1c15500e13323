import { expect, test, vi } from "vitest"
import { replyUpdate, startTestPage } from "../session/testing/test-kit.ts"

vi.mock("../../chat-view/composer/composer-focus.ts", () => ({ focusComposer() {} }))

test("a dismissed prompt returns to the composer with its files, but not if a part of its reply shows it", async () => {
  const page = await startTestPage()
  const { dismissFromPage } = await import("./retry-prompt.ts")
  const { getDraft } = await import("../../chat-view/composer/draft.ts")
  const sessionKey = "agent:main:a"
  await page.open(sessionKey, 1)
  const media = [{ filePath: "/staged/1.csv", stagingId: "1", fileName: "Prices.csv", mimeType: "text/csv" }]
  const fail = async (message: string, reply?: string) => {
    page.session().sendPrompt({ sessionKey, cwd: "/w", message, messageId: message, media })
    const call = await page.host.call("chat", "sendAcpPrompt")
    if (reply) page.host.send("chat:acp-session-update", replyUpdate(sessionKey, 1, reply))
    page.host.frame()
    await call.respond({ success: false, error: "x", errorCode: "upstream_timeout" })
  }

  await fail("one", "It costs")
  dismissFromPage("one")
  expect(getDraft().returned).toEqual([])

  await fail("two")
  dismissFromPage("two")
  const files = [{ fileName: "Prices.csv", stagedPath: "/staged/1.csv", status: "staging" }]
  expect(getDraft().returned).toMatchObject([{ sessionKey, text: "two", attachments: files }])
  expect(page.shown()).toEqual(["> one|<Prices.csv pending>", "It costs"])
  page.host.remove()
})
