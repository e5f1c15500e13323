import { afterAll, expect, test, vi } from "vitest"
import { redCircle } from "../../../gateway/testing/services/red-circle.ts"
import { startChat } from "../acp/testing/faults-chat.ts"
import { shortReply } from "../acp/testing/faults-turns.ts"
import { createStagingActions } from "../attachments/stage-files.ts"

const platform = vi.hoisted(() => ({ answers: [] as Response[], isWaiting: false }))
vi.mock("../../lumarix/platform-api.ts", async original => ({
  ...(await original<object>()),
  // Without a prepared response, the request is pending until it is aborted.
  requestPlatformApi: async (_path: string, { signal }: { signal: AbortSignal }) => {
    const response = platform.answers.shift()
    if (response) return response
    platform.isWaiting = true
    return await new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)))
  },
}))

const { folder, writeControl, page, chat, end } = await startChat()
afterAll(end)

/** The blocks that the chat shows as the user's. */
const userBlocks = () =>
  page.updates.flatMap(({ sessionUpdate, content }) =>
    sessionUpdate === "user_message_chunk" ? content : [],
  )

test("an image for a model without vision can be resent after an error or a stop, and is stored", async () => {
  writeControl({ turns: [shortReply] })
  platform.answers.push(Response.json({ error: "no credit" }, { status: 500 }))
  const { stageBuffer } = createStagingActions(chat.stagedAttachments)
  const base64 = redCircle.toString("base64")
  const staged = await stageBuffer({ base64, fileName: "circle.png", mimeType: "image/png" })
  const { id: stagingId, stagedPath: filePath, fileName, mimeType } = staged
  const sessionKey = "agent:main:session-1"
  await page.load(sessionKey, true)
  const prompt = {
    ...{ sessionKey, cwd: folder, message: "What is it?", modelRef: "custom-lumarixa/text" },
    media: [{ filePath, fileName, mimeType, stagingId }],
  }

  const error = 'LumarixAI vision fallback failed (500): {"error":"no credit"}'
  expect(await page.chat.sendAcpPrompt(prompt)).toEqual({
    success: false,
    error: expect.stringContaining(error),
  })
  const stopped = page.chat.sendAcpPrompt(prompt)
  await expect.poll(() => platform.isWaiting).toBe(true)
  await page.chat.cancelAcpSession({ sessionKey })
  expect(await stopped).toEqual({ success: false, error: "The prompt was stopped before it was sent" })
  platform.answers.push(Response.json({ choices: [{ message: { content: "A red circle." } }] }))
  expect(await page.chat.sendAcpPrompt(prompt)).toMatchObject({ success: true })
  expect(page.reply).toBe("Short answer.")

  page.updates.length = 0
  await page.load(sessionKey)
  expect(userBlocks()).toMatchObject([
    { text: "What is it?" },
    {
      text: expect.stringContaining("\nA red circle.\n"),
      _meta: { tarvo: { described: [{ uri: filePath, stagingId, fileName, mimeType }] } },
    },
  ])
})
