import { beforeAll, expect, test } from "vitest"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { initialChatState } from "../../chat-state/state.ts"
import type { ChatMessage, ChatState, RunRecord } from "../../chat-state/types.ts"
import { isSameRow } from "../../chat-view/transcript/is-same-row.ts"
import { initTranslations } from "../../core/i18n.ts"
import type { ChildTranscripts } from "./child-runs.ts"
import { type Conversation, readConversation } from "./conversation.ts"
import { cacheSteps } from "./graph-cache.ts"
import type { TurnRow } from "./row-content.ts"

beforeAll(() => initTranslations("en"))

const says = (id: string, role: string, text: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role,
  content: [{ type: "text", text }],
  ...fields,
})
const asked = says("q", "user", "Question")
const calls = (name: string, text = ""): ChatMessage => ({
  id: `call-${name}`,
  role: "assistant",
  timestamp: Date.now(),
  content: [
    ...(text ? [{ type: "text", text }] : []),
    { type: "toolCall", id: `id-${name}`, name, arguments: { path: "a" } },
  ],
})
const answers = (name: string, fields: Partial<ChatMessage> = {}) =>
  says(`result-${name}`, "toolResult", "Done", { toolName: name, ...fields })
const answer = says("a", "assistant", "Answer")
const cut = says("a", "assistant", "Ans", { stopReason: "length" })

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
  streamingMessage: says("s", "assistant", text),
})

test.each<[string, Partial<ChatState>, string[], Partial<Conversation>]>([
  [
    "a question that was just sent",
    { messages: [asked], ...sending },
    ["Question", "typing"],
    { isBusy: true, isStale: false },
  ],
  [
    "a plain answer that grows has no steps above it",
    { messages: [asked], ...sending, ...streaming("Ans"), runtimeRuns: { q: runWith() } },
    ["Question", "Ans…"],
    { isBusy: true },
  ],
  [
    "what was said before a tool stays while the tool works",
    { messages: [asked, calls("read", "I look.")], ...sending, runtimeRuns: { q: runWith(toolStart) } },
    ["Question", "graph* 1", "I look."],
    { isBusy: true, isStale: false },
  ],
  [
    "it stays also in the moment before the run tells of the tool",
    { messages: [asked, calls("read", "I look.")], ...sending, runtimeRuns: { q: runWith() } },
    ["Question", "I look.", "typing"],
    { isBusy: true },
  ],
  [
    "afterwards it stands among the steps",
    { messages: [asked, calls("read", "I look."), answers("read"), answer] },
    ["Question", "graph 2", "Answer"],
    { isBusy: false, isStale: false },
  ],
  [
    "the first step that goes by a summary has a line that says so above it",
    {
      messages: [asked, { ...calls("read"), afterSummary: true }, answers("read")],
      ...sending,
      ...streaming("Ans"),
    },
    ["Question", "graph* 1", "summedUp", "Ans…"],
    {},
  ],
  [
    "an answer whose run is still to end",
    {
      messages: [asked, calls("read"), answers("read"), answer],
      ...sending,
      runtimeRuns: { q: runWith(toolStart, toolEnd) },
    },
    ["Question", "graph* 1", "Answer"],
    { isStale: true },
  ],
  [
    "a reply that was cut stays while the agent waits for its model",
    { messages: [asked, cut], ...sending, runtimeRuns: { q: runWith(waitStart) } },
    ["Question", "graph* 1", "Ans"],
    { isBusy: true, isStale: false },
  ],
  [
    "it grows on",
    { messages: [asked, cut], ...sending, ...streaming("wer"), runtimeRuns: { q: runWith() } },
    ["Question", "Answer…"],
    { isBusy: true },
  ],
  [
    "and is one text in the end",
    { messages: [asked, cut, says("b", "assistant", "wer")] },
    ["Question", "Answer"],
    { isBusy: false },
  ],
  [
    "a question that waits stands below the reply that grows",
    { messages: [asked, says("w", "user", "Second")], ...sending, ...streaming("Ans") },
    ["Question", "Ans…", "Second"],
    { isBusy: true },
  ],
  [
    "a picture that is being made",
    { messages: [asked, calls("image_generate"), answers("image_generate")] },
    ["Question", "graph* 1", "image"],
    { isBusy: true, isImagePending: true },
  ],
  [
    "a picture that could not be made",
    { messages: [asked, { ...calls("image_generate"), _failedCalls: ["id-image_generate"] }] },
    ["Question", "graph 1"],
    { isBusy: false, isImagePending: false },
  ],
  [
    "the agent goes on after a picture that could not be made",
    {
      messages: [asked, { ...calls("image_generate"), _failedCalls: ["id-image_generate"] }],
      ...sending,
      runtimeRuns: { q: runWith(toolStart, toolEnd) },
    },
    ["Question", "graph* 1"],
    { isBusy: true, isStale: false },
  ],
  [
    "a question that never had a run tells nothing of the one before",
    {
      messages: [asked, answer, says("w", "user", "Second")],
      runtimeRuns: { q: { ...runWith(), status: "aborted" } },
    },
    ["Question", "Answer", "Second"],
    { isBusy: false },
  ],
  [
    "the end of a turn comes with its question",
    { messages: [calls("read", "I look."), answer, asked], hasMoreHistory: true },
    ["Question"],
    {},
  ],
  [
    "the end of a turn that is longer than what is loaded",
    { messages: [answer], hasMoreHistory: true },
    ["Answer"],
    {},
  ],
  [
    "a question that was sent again after a failure, and one that was not",
    {
      messages: [
        asked,
        says("e", "assistant", "", { stopReason: "error" }),
        says("q2", "user", "Question"),
        says("e2", "assistant", "", { stopReason: "error" }),
        says("w", "user", "Second"),
        says("e3", "assistant", "It beg", { stopReason: "error" }),
        says("w2", "user", "Second"),
      ],
    },
    ["Question", "Second", "It beg", "Second"],
    {},
  ],
  [
    "a failed run",
    { messages: [asked], runError: "No key", runtimeRuns: { q: { ...runWith(), status: "error" } } },
    ["Question"],
    { isBusy: false },
  ],
])("%s", (_name, chat, rows, state) => {
  const conversation = read(chat)
  expect(shown(conversation)).toEqual(rows)
  expect(conversation).toMatchObject(state)
})

test("the task of another agent is a branch of its own", () => {
  const event =
    "[Internal task completion event]\nsession_key: agent:reviewer:child\nsession_id: child\nstatus: done"
  const messages = [asked, says("event", "user", event), answer]
  const child = [
    says("cq", "user", "Review"),
    calls("read"),
    answers("read"),
    says("ca", "assistant", "Fine"),
  ]
  const [turn] = read({ messages }, { child }).turns
  expect(turn!.group!.steps).toMatchObject([
    { label: "reviewer subagent", depth: 1 },
    { label: "read", depth: 2, parentId: "subagent:child" },
  ])
})

test("a history that no longer tells the steps of a turn leaves them as they were", () => {
  const messages = [asked, calls("read"), answers("read"), answer]
  cacheSteps("agent:main:kept", read({ messages, currentSessionKey: "agent:main:kept" }).turns)
  const later = read({ messages: [asked, answer], currentSessionKey: "agent:main:kept" })
  expect(shown(later)).toEqual(["Question", "graph 1", "Answer"])
})

test("media that the reply shows as well has no row of its own", () => {
  const image = "https://example.com/a.png"
  const bare = says("bare", "assistant", "", {
    _attachedFiles: [
      { fileName: "a.png", mimeType: "image/png", fileSize: 0, preview: null, externalUrl: image },
    ],
  })
  const injected = says("copy", "assistant", "", {
    model: "gateway-injected",
    idempotencyKey: "q:assistant-media",
    content: [{ type: "image", url: "/media/a.png" }],
  })
  const reply = says("a", "assistant", `Here: ${image}`)
  expect(shown(read({ messages: [asked, bare, reply, injected] }))).toEqual(["Question", `Here: ${image}`])
})

test("the next question and older messages leave the finished turns as they are", () => {
  const messages = [asked, calls("read"), answers("read"), answer, says("w", "user", "Second")]
  const [first] = read({ messages }).turns
  const noted = messages.map(message =>
    message.role === "assistant" ? { ...message, _displayTextSnapshot: "Answer" } : message,
  )
  const older = [says("o", "user", "Older"), says("oa", "assistant", "Old answer")]
  const turns = read({ messages: [...older, ...noted] }).turns
  expect(turns[1]!.rows).toBe(first!.rows)
  expect(turns[1]!.start).toBe(2)
})

test("a text before a tool isn't rendered again with each piece of the reply", () => {
  const messages = [asked, calls("read", "I look."), answers("read")]
  const runtimeRuns = { q: runWith(toolStart, toolEnd) }
  const rowAt = (text: string) => {
    const [turn] = read({ messages, ...sending, ...streaming(text), runtimeRuns }).turns
    return turn!.rows.find(row => nameOf(row) === "I look.")!
  }
  expect(isSameRow({ row: rowAt("Ans") }, { row: rowAt("Answ") })).toBe(true)
})

test("a reply keeps its row when its question is loaded later", () => {
  const [before] = read({ messages: [answer] }).leading
  const [turn] = read({ messages: [asked, answer] }).turns
  expect(turn!.rows.at(-1)!.key).toBe(before!.key)
})
