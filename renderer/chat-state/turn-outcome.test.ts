import { expect, test } from "vitest"
import { attachFailures } from "./failed-calls.ts"
import { imageGenerationDelivered, isImageGenerationPending } from "./turn-images.ts"
import { finalReplyIndex, hasFinalReplyAfterTools, parseInternalTaskCompletion } from "./turn-outcome.ts"
import type { ChatMessage } from "./types.ts"

const says = (text: string, fields = {}): ChatMessage => ({ role: "assistant", content: text, ...fields })
const image = says("", { _attachedFiles: [{ mimeType: "image/png" }] })
const call = (name: string, { id = "1", ...fields }: Partial<ChatMessage> = {}): ChatMessage => ({
  role: "assistant",
  content: [{ type: "toolCall", id, name }],
  ...fields,
})
const toolResult = (text: string, fields = {}): ChatMessage => ({
  role: "toolResult",
  toolName: "image_generate",
  toolCallId: "1",
  content: text,
  ...fields,
})

test("the last message that says or shows something is the answer", () => {
  const turn = [says("Done"), says("NO_REPLY"), says("图片生成中")]
  expect(finalReplyIndex(turn, null)).toBe(0)
  expect(finalReplyIndex([...turn, image], null)).toBe(3)
  expect(finalReplyIndex(turn, {})).toBe(-1)
  expect(hasFinalReplyAfterTools([says("I look"), call("read")])).toBe(false)
  expect(hasFinalReplyAfterTools([call("read"), says("Done")])).toBe(true)
})

const task = "11111111-2222-3333-4444-555555555555"
const started = `Background task started for image generation (${task})`
const notice = (status: string): ChatMessage => ({
  role: "user",
  content: `[Inter-session message] sourceSession=image_generate:${task} sourceTool=image_generate\nstatus: ${status}`,
})
const now = 1_800_000_000_000
const secondsAgo = (seconds: number) => ({ timestamp: now / 1000 - seconds })

test.each<[string, ChatMessage[], boolean]>([
  ["just ordered", [call("image_generate"), toolResult(started)], true],
  [
    "ordered three minutes ago",
    [call("image_generate", secondsAgo(250)), toolResult(started, secondsAgo(180))],
    true,
  ],
  [
    "ordered long ago",
    [call("image_generate", secondsAgo(250)), toolResult(started, secondsAgo(200))],
    false,
  ],
  [
    "announced, and not there yet",
    [
      toolResult(started),
      { role: "user", content: "[Inter-session message] sourceSession=image_generate:1" },
    ],
    true,
  ],
  ["there", [call("image_generate"), toolResult(started), image], false],
  ["refused", [call("image_generate"), toolResult("No model", { isError: true })], false],
  [
    "ordered again after a refusal",
    [call("image_generate"), toolResult("No size", { isError: true }), call("image_generate", { id: "2" })],
    true,
  ],
  [
    "not made after all",
    [call("image_generate"), toolResult(started), says("Soon"), notice("failed")],
    false,
  ],
  ["announced", [call("image_generate"), toolResult(started), says("Soon"), notice("ok")], true],
  [
    "sent as a message",
    [
      call("image_generate"),
      toolResult("", { toolName: "message", details: { sourceReply: { mediaUrls: ["/a.PNG?1"] } } }),
    ],
    false,
  ],
])("a picture that is %s", (_, messages, isPending) => {
  expect(isImageGenerationPending(attachFailures(messages), [], now)).toBe(isPending)
})

test("a picture whose call isn't in the turn yet", () => {
  const tool = { name: "image_generate", status: "running" as const }
  expect(isImageGenerationPending([], [{ ...tool, updatedAt: now - 190_000 }], now)).toBe(true)
  expect(isImageGenerationPending([], [{ ...tool, updatedAt: now - 200_000 }], now)).toBe(false)
  expect(imageGenerationDelivered([image])).toBe(false)
})

test("a finished child task names its transcript", () => {
  const notice = (lines: string) => says(`[Internal task completion event]\n${lines}`)
  expect(parseInternalTaskCompletion(notice("session_key: agent:dev:x\nsession_id: 7"))).toEqual({
    sessionKey: "agent:dev:x",
    sessionId: "7",
    agentId: "dev",
  })
  expect(parseInternalTaskCompletion(notice("session_key: agent:dev:x"))).toBeUndefined()
})
