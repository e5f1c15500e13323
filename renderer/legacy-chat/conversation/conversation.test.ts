import { beforeAll, expect, test } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { initialChatState } from "../../chat-state/chat-store.ts"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import type { ChatMessage, ChatState, RunRecord } from "../../chat-state/types.ts"
import { isSameRow } from "../../chat-view/transcript/is-same-row.ts"
import { initTranslations } from "../../core/i18n.ts"
import type { ChildTranscripts } from "./child-runs.ts"
import { type Conversation, readConversation } from "./conversation.ts"
import type { TurnRow } from "./row-content.ts"
import { cacheSteps } from "./step-cache.ts"

beforeAll(() => initTranslations("en"))

const chatMessage = (
  id: string,
  role: string,
  text: string,
  fields: Partial<ChatMessage> = {},
): ChatMessage => ({
  id,
  role,
  content: [{ type: "text", text }],
  ...fields,
})
const prompt = chatMessage("q", "user", "Question")
const toolCall = (name: string, text = ""): ChatMessage => ({
  id: `call-${name}`,
  role: "assistant",
  timestamp: Date.now(),
  content: [
    ...(text ? [{ type: "text", text }] : []),
    { type: "toolCall", id: `id-${name}`, name, arguments: { path: "a" } },
  ],
})
const toolResult = (name: string, fields: Partial<ChatMessage> = {}) =>
  chatMessage(`result-${name}`, "toolResult", "Done", { toolName: name, ...fields })
const answer = chatMessage("a", "assistant", "Answer")
const truncatedReply = chatMessage("a", "assistant", "Ans", { stopReason: "length" })

const runWith = (...events: object[]): RunRecord => ({
  runId: "q",
  sessionKey: "agent:main:main",
  status: "running",
  events: events as RuntimeEvent[],
})
const toolStart = { type: "tool.started", toolCallId: "id-read", name: "read" }
const waitStart = { type: "tool.started", toolCallId: "w", name: "wait" }
const toolEnd = { type: "tool.completed", toolCallId: "id-read", name: "read" }

const noChildren: ChildTranscripts = {}
const read = (chat: Partial<ChatState>, transcripts = noChildren) =>
  readConversation({ ...initialChatState, ...chat }, transcripts, Date.now())

/** Describes a row. In "graph*", the agent is still working. */
function nameOf({ content }: TurnRow): string {
  if (content.kind === "message") {
    const text = content.text ?? extractMessageText(content.message)
    return content.isStreaming ? `${text}…` : text
  }
  if (content.kind === "graph") {
    const { steps = [], isActive } = content.group ?? {}
    if (!steps.length) return ""
    return `graph${isActive ? "*" : ""} ${steps.map(step => step.detail ?? step.label).length}`
  }
  if (content.kind === "note") return content.note
  return content.kind === "indicator" ? content.indicator : content.text
}
const shown = ({ leading, turns }: Conversation) =>
  [...leading, ...turns.flatMap(({ rows }) => rows)].map(nameOf).filter(Boolean)

const sending = { sending: true, activeRunId: "q" }
const streaming = (text: string) => ({
  streamingText: text,
  streamingMessage: chatMessage("s", "assistant", text),
})

test.each<[string, Partial<ChatState>, string[], Partial<Conversation>]>([
  [
    "a prompt that was just sent",
    { messages: [prompt], ...sending },
    ["Question", "typing"],
    { isBusy: true, isStale: false },
  ],
  [
    "a growing reply without tool calls has no steps above it",
    { messages: [prompt], ...sending, ...streaming("Ans"), runtimeRuns: { q: runWith() } },
    ["Question", "Ans…"],
    { isBusy: true },
  ],
  [
    "a text before a tool call stays while the tool is running",
    { messages: [prompt, toolCall("read", "I look.")], ...sending, runtimeRuns: { q: runWith(toolStart) } },
    ["Question", "graph* 1", "I look."],
    { isBusy: true, isStale: false },
  ],
  [
    "a text before a tool call stays before the run has reported the call",
    { messages: [prompt, toolCall("read", "I look.")], ...sending, runtimeRuns: { q: runWith() } },
    ["Question", "I look.", "typing"],
    { isBusy: true },
  ],
  [
    "a text before a tool call is one of the steps when the turn is finished",
    { messages: [prompt, toolCall("read", "I look."), toolResult("read"), answer] },
    ["Question", "graph 2", "Answer"],
    { isBusy: false, isStale: false },
  ],
  [
    "a note says that the agent continues from a summary",
    {
      messages: [prompt, { ...toolCall("read"), afterSummary: true }, toolResult("read")],
      ...sending,
      ...streaming("Ans"),
    },
    ["Question", "graph* 1", "summedUp", "Ans…"],
    {},
  ],
  [
    "a complete reply whose run hasn't ended yet",
    {
      messages: [prompt, toolCall("read"), toolResult("read"), answer],
      ...sending,
      runtimeRuns: { q: runWith(toolStart, toolEnd) },
    },
    ["Question", "graph* 1", "Answer"],
    { isStale: true },
  ],
  [
    "a truncated reply stays while the agent waits for its model",
    { messages: [prompt, truncatedReply], ...sending, runtimeRuns: { q: runWith(waitStart) } },
    ["Question", "graph* 1", "Ans"],
    { isBusy: true, isStale: false },
  ],
  [
    "a truncated reply grows when it is continued",
    { messages: [prompt, truncatedReply], ...sending, ...streaming("wer"), runtimeRuns: { q: runWith() } },
    ["Question", "Answer…"],
    { isBusy: true },
  ],
  [
    "a truncated reply and its continuation are one text",
    { messages: [prompt, truncatedReply, chatMessage("b", "assistant", "wer")] },
    ["Question", "Answer"],
    { isBusy: false },
  ],
  [
    "a queued prompt stays below the growing reply",
    { messages: [prompt, chatMessage("w", "user", "Second")], ...sending, ...streaming("Ans") },
    ["Question", "Ans…", "Second"],
    { isBusy: true },
  ],
  [
    "an image that is being generated",
    { messages: [prompt, toolCall("image_generate"), toolResult("image_generate")] },
    ["Question", "graph* 1", "image"],
    { isBusy: true, isImagePending: true },
  ],
  [
    "an image that couldn't be generated",
    { messages: [prompt, { ...toolCall("image_generate"), _failedCalls: ["id-image_generate"] }] },
    ["Question", "graph 1"],
    { isBusy: false, isImagePending: false },
  ],
  [
    "the agent continues after an image that couldn't be generated",
    {
      messages: [prompt, { ...toolCall("image_generate"), _failedCalls: ["id-image_generate"] }],
      ...sending,
      runtimeRuns: { q: runWith(toolStart, toolEnd) },
    },
    ["Question", "graph* 1"],
    { isBusy: true, isStale: false },
  ],
  [
    "a prompt without a run doesn't show the state of the previous one",
    {
      messages: [prompt, answer, chatMessage("w", "user", "Second")],
      runtimeRuns: { q: { ...runWith(), status: "aborted" } },
    },
    ["Question", "Answer", "Second"],
    { isBusy: false },
  ],
  [
    "the end of an earlier turn is hidden until its prompt is loaded",
    { messages: [toolCall("read", "I look."), answer, prompt], hasMoreHistory: true },
    ["Question"],
    {},
  ],
  [
    "the end of a turn is shown if nothing else is loaded",
    { messages: [answer], hasMoreHistory: true },
    ["Answer"],
    {},
  ],
  [
    "a retried prompt is shown once, unless its failed reply has a text",
    {
      messages: [
        prompt,
        chatMessage("e", "assistant", "", { stopReason: "error" }),
        chatMessage("q2", "user", "Question"),
        chatMessage("e2", "assistant", "", { stopReason: "error" }),
        chatMessage("w", "user", "Second"),
        chatMessage("e3", "assistant", "It beg", { stopReason: "error" }),
        chatMessage("w2", "user", "Second"),
      ],
    },
    ["Question", "Second", "It beg", "Second"],
    {},
  ],
  [
    "a failed run",
    { messages: [prompt], runError: "No key", runtimeRuns: { q: { ...runWith(), status: "error" } } },
    ["Question"],
    { isBusy: false },
  ],
])("the rows of a conversation: %s", (_name, chat, rows, state) => {
  const conversation = read(chat)
  expect(shown(conversation)).toEqual(rows)
  expect(conversation).toMatchObject(state)
})

test("a subagent's task is a branch of its own among the steps", () => {
  const event =
    "[Internal task completion event]\nsession_key: agent:reviewer:child\nsession_id: child\nstatus: done"
  const messages = [prompt, chatMessage("event", "user", event), answer]
  const child = [
    chatMessage("cq", "user", "Review"),
    toolCall("read"),
    toolResult("read"),
    chatMessage("ca", "assistant", "Fine"),
  ]
  const [turn] = read({ messages }, { child }).turns
  expect(turn!.group!.steps).toMatchObject([
    { label: "reviewer subagent", depth: 1 },
    { label: "read", depth: 2, parentId: "subagent:child" },
  ])
})

test("the steps of a turn stay if a later history lacks them", () => {
  const messages = [prompt, toolCall("read"), toolResult("read"), answer]
  cacheSteps("agent:main:kept", read({ messages, currentSessionKey: "agent:main:kept" }).turns)
  const later = read({ messages: [prompt, answer], currentSessionKey: "agent:main:kept" })
  expect(shown(later)).toEqual(["Question", "graph 1", "Answer"])
})

test("media that the reply also shows has no row of its own", () => {
  const image = "https://example.com/a.png"
  const bare = chatMessage("bare", "assistant", "", {
    _attachedFiles: [
      { fileName: "a.png", mimeType: "image/png", fileSize: 0, preview: null, externalUrl: image },
    ],
  })
  const injected = chatMessage("copy", "assistant", "", {
    model: "gateway-injected",
    idempotencyKey: "q:assistant-media",
    content: [{ type: "image", url: "/media/a.png" }],
  })
  const reply = chatMessage("a", "assistant", `Here: ${image}`)
  expect(shown(read({ messages: [prompt, bare, reply, injected] }))).toEqual(["Question", `Here: ${image}`])
})

test("new and older messages leave the rows of a finished turn unchanged", () => {
  const messages = [prompt, toolCall("read"), toolResult("read"), answer, chatMessage("w", "user", "Second")]
  const [first] = read({ messages }).turns
  const noted = messages.map(message =>
    message.role === "assistant" ? { ...message, _displayTextSnapshot: "Answer" } : message,
  )
  const older = [chatMessage("o", "user", "Older"), chatMessage("oa", "assistant", "Old answer")]
  const turns = read({ messages: [...older, ...noted] }).turns
  expect(turns[1]!.rows).toBe(first!.rows)
  expect(turns[1]!.start).toBe(2)
})

test("a text before a tool call isn't rendered again while the reply grows", () => {
  const messages = [prompt, toolCall("read", "I look."), toolResult("read")]
  const runtimeRuns = { q: runWith(toolStart, toolEnd) }
  const rowAt = (text: string) => {
    const [turn] = read({ messages, ...sending, ...streaming(text), runtimeRuns }).turns
    return turn!.rows.find(row => nameOf(row) === "I look.")!
  }
  expect(isSameRow({ row: rowAt("Ans") }, { row: rowAt("Answ") })).toBe(true)
})

test("a reply keeps its row when its prompt is loaded later", () => {
  const [before] = read({ messages: [answer] }).leading
  const [turn] = read({ messages: [prompt, answer] }).turns
  expect(turn!.rows.at(-1)!.key).toBe(before!.key)
})
