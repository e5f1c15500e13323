import type { AcpSessionUpdateEnvelope } from "../../common/acp-events.ts"
import { reduceAcpSessionUpdates } from "../acp/timeline/reducer.ts"
import { createEmptyAcpTimeline } from "../acp/timeline/timeline.ts"
import type { AcpTimeline } from "../acp/timeline/types.ts"
import { samplePrompts, sampleTexts, sampleThoughts } from "./sample-texts.ts"

/**
 * Sample chats for tests, screenshots and benchmarks: as a timeline, as the agent's updates, and as the gateway's
 * files. A chat is the same in all three forms, and each time it is created.
 */

export type SampleStep =
  | { text: string }
  | { thought: string }
  | { plan: { content: string; status: "pending" | "in_progress" | "completed" }[] }
  | { tool: SampleTool }

export interface SampleTool {
  name: "read" | "edit" | "exec" | "image_generate"
  input: Record<string, string>
  output: string
  isError?: boolean
}

export interface SampleChat {
  sessionKey: string
  cwd: string
  turns: { prompt: string; reply: SampleStep[]; seconds?: number }[]
}

const cycle = <T>(values: readonly T[], index: number) => values[index % values.length]!

export function sampleTool(index: number): SampleTool {
  const path = `src/part-${index % 40}/file-${index}.ts`
  const output = `export const value${index} = ${index}\n`.repeat((index % 7) + 1)
  const tools: SampleTool[] = [
    { name: "read", input: { path }, output },
    { name: "exec", input: { command: `npm test -- ${path}` }, output: `${path}: 12 tests passed` },
    { name: "edit", input: { path, ...sampleEdit(index) }, output: `Changed ${path}` },
    { name: "exec", input: { command: `ls ${path}s` }, output: "No such file or directory", isError: true },
  ]
  return cycle(tools, index)
}

const sampleEdit = (index: number) => ({
  oldText: `import { load } from "./load.ts"\n\nexport const limit = ${index}\nexport const items = load()\n`,
  newText: `import { load } from "./load.ts"\n\n/** In one page. */\nexport const limit = ${index + 1}\nexport const items = load(limit)\n`,
})

/** No two texts are equal, since the page caches what it has rendered. */
const replyText = (index: number): SampleStep => ({
  text: `${cycle(sampleTexts, index)}\n\nThat was part ${index + 1}.\n\n`,
})

/** Returns a chat with about this many items. One of its turns has `toolCalls` tool calls in a row. */
export function longChat(sessionKey: string, items: number, toolCalls = Math.floor(items / 5)): SampleChat {
  const busyTurn = Array.from({ length: toolCalls }, (_, index) => ({ tool: sampleTool(index) }))
  const turns: SampleChat["turns"] = []
  let left = items
  for (let index = 0; left > 0; index++) {
    const isBusy = index === 2 && toolCalls > 0
    const reply: SampleStep[] = [
      { thought: cycle(sampleThoughts, index) },
      ...(isBusy ? busyTurn : [{ tool: sampleTool(index) }, { tool: sampleTool(index + 1) }]),
      replyText(index),
      ...(index % 10 === 0 ? [samplePlan] : []),
      replyText(index + 1),
    ]
    turns.push({ prompt: cycle(samplePrompts, index), reply })
    // The prompt is an item, too. There is only one plan, and the two texts become one item.
    left -= reply.length - (index % 10 === 0 ? 1 : 0)
  }
  return { sessionKey, cwd: "/home/you/project", turns }
}

export const samplePlan: SampleStep = {
  plan: [
    { content: "Read the settings", status: "completed" },
    { content: "Turn the order around", status: "in_progress" },
    { content: "Run the tests", status: "pending" },
  ],
}

type Block = Record<string, unknown> & { type: string }
interface Message {
  role: "user" | "assistant" | "toolResult"
  id: string
  timestamp: number
  content: Block[]
  [field: string]: unknown
}

const start = Date.UTC(2026, 0, 1, 9)
const text = (value: string): Block => ({ type: "text", text: value })

/** Returns the messages as the gateway stores them. */
function messagesOf({ cwd, turns }: SampleChat): Message[] {
  const messages: Message[] = []
  let timestamp = start
  const add = (role: Message["role"], content: Block[], fields = {}) =>
    messages.push({ role, id: `m${messages.length}`, timestamp, content, ...fields })

  for (const { prompt, reply, seconds = 12 } of turns) {
    add("user", [text(`[Working directory: ${cwd}]\n\n${prompt}`)])
    const pause = (seconds * 1000) / (reply.length || 1)
    let said: Block[] = []
    for (const step of reply) {
      timestamp += pause
      if ("text" in step) said.push(text(step.text))
      else if ("thought" in step) said.push({ type: "thinking", thinking: step.thought })
      else {
        const toolCallId = `t${messages.length}`
        const {
          name,
          input,
          output,
          isError = false,
        } = "tool" in step ? step.tool : { name: "plan", input: { entries: step.plan }, output: "Shown" }
        add("assistant", [...said, { type: "toolCall", id: toolCallId, name, arguments: input }], {
          stopReason: "toolUse",
        })
        add("toolResult", [text(output)], { toolCallId, toolName: name, isError })
        said = []
      }
    }
    if (said.length > 0) add("assistant", said, { stopReason: "stop" })
    timestamp += 60_000
  }
  return messages
}

const toolKinds: Record<string, string> = { read: "read", edit: "edit", exec: "execute" }

/** Returns the updates that the agent sends when the chat is loaded. */
export function sampleUpdates(chat: SampleChat, generation = 1): AcpSessionUpdateEnvelope[] {
  return messagesOf(chat)
    .flatMap(message => message.content.flatMap(block => updateOf(message, block) ?? []))
    .map(update => ({
      sessionKey: chat.sessionKey,
      generation,
      historical: true,
      notification: { sessionId: chat.sessionKey, update } as AcpSessionUpdateEnvelope["notification"],
    }))
}

function updateOf({ role, id: messageId, ...message }: Message, block: Block): object | undefined {
  if (role === "toolResult") {
    if (message.toolName === "plan") return undefined
    const status = message.isError ? "failed" : "completed"
    const error = message.isError ? { error: block.text } : {}
    const content = [{ type: "content", content: block }]
    return { sessionUpdate: "tool_call_update", toolCallId: message.toolCallId, status, content, ...error }
  }
  if (block.type === "thinking") {
    return { sessionUpdate: "agent_thought_chunk", messageId, content: text(String(block.thinking)) }
  }
  if (block.type === "toolCall") {
    const { id: toolCallId, name, arguments: input } = block as Block & { name: string; arguments: object }
    if (name === "plan") return { sessionUpdate: "plan", ...input }
    const title = `${name}: ${Object.values(input)[0]}`
    const kind = toolKinds[name]
    return { sessionUpdate: "tool_call", toolCallId, title, kind, status: "in_progress", rawInput: input }
  }
  if (role === "assistant") return { sessionUpdate: "agent_message_chunk", messageId, content: block }
  const words = String(block.text).replace(/^.*\n\n/, "")
  return { sessionUpdate: "user_message_chunk", messageId, content: text(words) }
}

export function sampleTimeline(chat: SampleChat, generation = 1): AcpTimeline {
  const empty = createEmptyAcpTimeline(chat.sessionKey, generation)
  return reduceAcpSessionUpdates(empty, sampleUpdates(chat, generation))
}

/** Returns the gateway's files for the chats of one agent, with paths relative to its state folder. */
export function gatewayFiles(chats: readonly SampleChat[]): { path: string; text: string }[] {
  const agentId = chats[0]?.sessionKey.split(":")[1] ?? "main"
  const folder = `agents/${agentId}/sessions`
  const index: Record<string, object> = {}
  const transcripts = chats.map((chat, position) => {
    const sessionId = `00000000-0000-4000-8000-${String(position).padStart(12, "0")}`
    const messages = messagesOf(chat)
    const updatedAt = messages.at(-1)?.timestamp ?? start
    index[chat.sessionKey] = { sessionId, sessionFile: `${sessionId}.jsonl`, updatedAt }
    const lines = messages.map(message =>
      JSON.stringify({
        type: "message",
        id: message.id,
        timestamp: new Date(message.timestamp).toISOString(),
        message,
      }),
    )
    return { path: `${folder}/${sessionId}.jsonl`, text: `${lines.join("\n")}\n` }
  })
  return [{ path: `${folder}/sessions.json`, text: JSON.stringify(index, null, 2) }, ...transcripts]
}
