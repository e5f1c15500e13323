import { expect, test, vi } from "vitest"
import type { QuickAccessSkill } from "../../../common/skill-record.ts"
import { buildSkillRoutingBlock } from "../../chat-view/composer/skills/routing-block.ts"
import { startTestPage } from "../session/testing/test-kit.ts"

vi.mock("../../chat-view/composer/composer-focus.ts", () => ({ focusComposer() {} }))

const skill = { name: "sums", source: "workspace", manifestPath: "/sums/SKILL.md" } as QuickAccessSkill

test.each(["Add them up", "/sums  Add them up", "/sums  "])(
  "a dismissed prompt, %j, returns to the composer with its skill and files",
  async text => {
    const page = await startTestPage()
    const { dismissFromPage } = await import("./retry-prompt.ts")
    const { getDraft } = await import("../../chat-view/composer/draft.ts")
    const sessionKey = "agent:main:a"
    await page.open(sessionKey, 1)
    const media = [
      { filePath: "/staged/1.csv", stagingId: "1", fileName: "Prices.csv", mimeType: "text/csv" },
    ]
    const message = text.startsWith("/") ? buildSkillRoutingBlock(skill, text) : text
    const sent = { sessionKey, cwd: "/w", message, messageId: "1", media }
    page.session().sendPrompt(sent)
    const call = await page.host.call("chat", "sendAcpPrompt")
    page.host.frame()
    await call.respond({ success: false, error: "x", errorCode: "upstream_timeout" })

    dismissFromPage("1")
    const files = [{ fileName: "Prices.csv", stagedPath: "/staged/1.csv", status: "staging" }]
    expect(getDraft().returned).toMatchObject([{ sessionKey, text, attachments: files }])
    expect(page.shown()).toEqual([])
    page.host.remove()
  },
)
