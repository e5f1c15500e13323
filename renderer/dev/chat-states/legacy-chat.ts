import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import type { ChatMessage, ChatState, RunRecord } from "../../chat-state/types.ts"
import { sampleTexts } from "../sample-texts.ts"
import type { ChatStateSample } from "./sample.ts"
import { sessionKey, workspacePath } from "./transcripts.ts"

/** The states of the legacy chat page, which uses the gateway's chat methods instead of ACP. */

const promptText =
  "The pricing table breaks below 900 px. Please rebuild it with CSS grid and keep the class names."
const replyText =
  "The grid uses `repeat(auto-fit, minmax(220px, 1fr))`, so the cards stack on their own and no media query is needed."
const stylesheet = `${workspacePath}/styles/pricing.css`

const startedAt = Date.now() / 1000 - 90
const message = (id: string, role: string, fields: Partial<ChatMessage>): ChatMessage => ({
  id,
  role,
  timestamp: startedAt,
  ...fields,
})
const call = (id: string, name: string, input: object, text = "") =>
  message(`call-${id}`, "assistant", {
    stopReason: "toolUse",
    content: [...(text ? [{ type: "text", text }] : []), { type: "toolCall", id, name, arguments: input }],
  })
const result = (id: string, toolName: string, text: string) =>
  message(`result-${id}`, "toolResult", { toolCallId: id, toolName, content: [{ type: "text", text }] })

const prompt = message("prompt", "user", { content: promptText })
const work = [
  call("1", "read", { path: stylesheet }, "First I look at the styles."),
  result("1", "read", ".pricing { display: table; }"),
  call("2", "edit", { path: stylesheet, oldText: "display: table", newText: "display: grid\ngap: 12px" }),
  result("2", "edit", `Changed ${stylesheet}`),
]
const reply = message("reply", "assistant", { content: [{ type: "text", text: replyText }] })
const wholeTurn = [prompt, ...work, reply]
const waiting = message("waiting", "user", { content: "And now the same for the footer?" })

const event = (type: string, fields: object) =>
  ({ type, runId: prompt.id, sessionKey, ts: Date.now(), ...fields }) as RuntimeEvent
const run: RunRecord = {
  runId: prompt.id!,
  sessionKey,
  status: "running",
  startedAt: Date.now(),
  events: [
    event("tool.started", { toolCallId: "1", name: "read", args: { path: stylesheet } }),
    event("tool.completed", { toolCallId: "1", name: "read", result: ".pricing { display: table; }" }),
    event("tool.started", { toolCallId: "2", name: "edit", args: { path: stylesheet } }),
  ],
}
const isRunning = { sending: true, activeRunId: run.runId, lastUserMessageAt: Date.now() }
const streaming = (text: string): Partial<ChatState> => ({
  streamingText: text,
  streamingMessage: { role: "assistant", content: [{ type: "text", text }] },
})
const runBetweenTools = { ...run, events: run.events.slice(0, 2) }

const admission = (state: string, reason?: string) =>
  ({
    [waiting.id!]: {
      sessionKey,
      idempotencyKey: waiting.id,
      state,
      reason,
      sequence: 2,
      updatedAt: Date.now(),
    },
  }) as unknown as ChatState["admissions"]

const states: Record<string, Partial<ChatState>> = {
  empty: { messages: [] },
  thinking: { messages: [prompt], ...isRunning },
  working: { messages: [prompt, ...work.slice(0, 3)], ...isRunning, runtimeRuns: { [run.runId]: run } },
  streaming: {
    messages: [prompt, ...work],
    ...isRunning,
    ...streaming(replyText.slice(0, 70)),
    runtimeRuns: { [run.runId]: runBetweenTools },
    admissions: admission("running"),
  },
  finished: { messages: wholeTurn },
  waiting: {
    messages: [prompt, ...work, waiting],
    ...isRunning,
    ...streaming(replyText.slice(0, 70)),
    runtimeRuns: { [run.runId]: runBetweenTools },
    admissions: admission("queued", "queued_behind_active_work"),
  },
  long: {
    messages: Array.from({ length: 20 }, (_, index) => [
      message(`q${index}`, "user", { content: `${promptText} (${index + 1})` }),
      message(`a${index}`, "assistant", { content: [{ type: "text", text: sampleTexts.join("\n\n") }] }),
    ]).flat(),
    hasMoreHistory: true,
  },
  failed: { messages: [prompt], runError: "The key was refused (401)." },
  recovery: {
    messages: [prompt, ...work],
    error: "Earlier messages could not be loaded: the gateway does not answer.",
    runtimeRuns: {
      [run.runId]: {
        ...runBetweenTools,
        status: "error",
        canContinue: true,
        partialOutput: replyText.slice(0, 70),
      },
    },
  },
}

export const legacyChatStates: Record<string, () => ChatStateSample> = Object.fromEntries(
  Object.entries(states).map(([name, chat]) => [`legacy-chat-${name}`, () => ({ chat })]),
)
