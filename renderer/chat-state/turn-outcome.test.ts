import { expect, test } from "vitest"
import { attachFailures } from "./failed-calls.ts"
import { imageGenerationDelivered, isImageGenerationPending } from "./turn-images.ts"
import { finalReplyIndex, hasFinalReplyAfterTools, parseInternalTaskCompletion } from "./turn-outcome.ts"
import type { ChatMessage } from "./types.ts"

const reply = (text: string, fields = {}): ChatMessage => ({ role: "assistant", content: text, ...fields })
const image = reply("", { _attachedFiles: [{ mimeType: "image/png" }] })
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

test("the final reply is the last message with a visible text or file", () => {
  const turn = [reply("Done"), reply("NO_REPLY"), reply("图片生成中")]
  expect(finalReplyIndex(turn, null)).toBe(0)
  expect(finalReplyIndex([...turn, image], null)).toBe(3)
  expect(finalReplyIndex(turn, {})).toBe(-1)
  expect(hasFinalReplyAfterTools([reply("I look"), call("read")])).toBe(false)
  expect(hasFinalReplyAfterTools([call("read"), reply("Done")])).toBe(true)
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
  ["just requested", [call("image_generate"), toolResult(started)], true],
  [
    "requested three minutes ago",
    [call("image_generate", secondsAgo(250)), toolResult(started, secondsAgo(180))],
    true,
  ],
  [
    "requested long ago",
    [call("image_generate", secondsAgo(250)), toolResult(started, secondsAgo(200))],
    false,
  ],
  [
    "requested, with the notice of another task",
    [
      toolResult(started),
      { role: "user", content: "[Inter-session message] sourceSession=image_generate:1" },
    ],
    true,
  ],
  ["already shown", [call("image_generate"), toolResult(started), image], false],
  ["rejected", [call("image_generate"), toolResult("No model", { isError: true })], false],
  [
    "requested again after a rejection",
    [call("image_generate"), toolResult("No size", { isError: true }), call("image_generate", { id: "2" })],
    true,
  ],
  [
    "reported as failed",
    [call("image_generate"), toolResult(started), reply("Soon"), notice("failed")],
    false,
  ],
  [
    "reported as finished, but not shown yet",
    [call("image_generate"), toolResult(started), reply("Soon"), notice("ok")],
    true,
  ],
  [
    "sent with the message tool",
    [
      call("image_generate"),
      toolResult("", { toolName: "message", details: { sourceReply: { mediaUrls: ["/a.PNG?1"] } } }),
    ],
    false,
  ],
])("knows whether an image is still pending: %s", (_, messages, isPending) => {
  expect(isImageGenerationPending(attachFailures(messages), [], now)).toBe(isPending)
})

test("a running image call that isn't in the turn yet is pending for a limited time", () => {
  const tool = { name: "image_generate", status: "running" as const }
  expect(isImageGenerationPending([], [{ ...tool, updatedAt: now - 190_000 }], now)).toBe(true)
  expect(isImageGenerationPending([], [{ ...tool, updatedAt: now - 200_000 }], now)).toBe(false)
  expect(imageGenerationDelivered([image])).toBe(false)
})

test("the completion notice of a subtask names its session and agent", () => {
  const notice = (lines: string) => reply(`[Internal task completion event]\n${lines}`)
  expect(parseInternalTaskCompletion(notice("session_key: agent:dev:x\nsession_id: 7"))).toEqual({
    sessionKey: "agent:dev:x",
    sessionId: "7",
    agentId: "dev",
  })
  expect(parseInternalTaskCompletion(notice("session_key: agent:dev:x"))).toBeUndefined()
})
