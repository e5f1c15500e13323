import { pathToFileURL } from "node:url"
import { paragraphs } from "../protocol/batch-text.ts"
import type { ImageBlock, TextBlock, ToolDetails } from "../protocol/messages.ts"
import type { PlanEntry, RunEvent, ToolCall } from "../protocol/run-events.ts"

export type Update = { sessionUpdate: string; [field: string]: unknown }

type Content = (TextBlock | ImageBlock)[]

const maxOutputLength = 16 * 1024

const text = (value: string): TextBlock => ({ type: "text", text: value })

export const messageChunk = (role: "user" | "agent", messageId: string, content: object): Update => ({
  sessionUpdate: `${role}_message_chunk`,
  messageId,
  content,
})

/** With `goesOn`, the page appends the text to the truncated one before it. */
export const textChunk = (messageId: string, content: TextBlock, goesOn = false): Update => ({
  ...messageChunk("agent", messageId, content),
  ...(goesOn && { goesOn }),
})

/** Returns a chunk for each paragraph, since the page shows each chunk as a block. */
export const thoughtChunks = (messageId: string, thought: string): Update[] =>
  paragraphs(thought)
    .filter(part => part.trim())
    .map(part => ({ sessionUpdate: "agent_thought_chunk", messageId, content: text(part.trim()) }))

export const toolStartedUpdate = (call: ToolCall): Update => ({
  sessionUpdate: "tool_call",
  toolCallId: call.toolCallId,
  title: call.title,
  kind: call.kind,
  status: "in_progress",
  rawInput: call.input,
  locations: call.locations.map(path => ({ path })),
  // Clears the error of a call that the gateway's end had interrupted and that now starts again.
  error: "",
})

const toolUpdate = ({ toolCallId, title }: ToolCall, fields: object): Update => ({
  sessionUpdate: "tool_call_update",
  toolCallId,
  title,
  ...fields,
})

/** Returns an update of the status alone. Without a title, the page keeps that of the question, which says more. */
const toolStatus = ({ toolCallId }: ToolCall, status: string): Update => ({
  sessionUpdate: "tool_call_update",
  toolCallId,
  status,
})

/** Shortens a long output. Keeps the end of a command's, which says most, and the beginning of everything else. */
function shortenOutput(value: string, { name }: ToolCall) {
  if (value.length <= maxOutputLength) return value
  return name === "exec" ? `…${value.slice(-maxOutputLength)}` : `${value.slice(0, maxOutputLength)}…`
}

/**
 * Splits the content of a failed call into the reason, which is its first line, and the output that the page shows
 * below it.
 */
function splitFailure([first, ...others]: Content): { error: string; output: Content } {
  if (first?.type !== "text") return { error: "", output: first ? [first, ...others] : [] }
  const [error = "", ...lines] = first.text.split("\n")
  return { error, output: [{ type: "text", text: lines.join("\n") }, ...others] }
}

export function toolEndedUpdate(
  call: ToolCall,
  content: Content,
  isError: boolean,
  { modified, before }: Partial<ToolDetails> = {},
): Update {
  const { error, output } = isError ? splitFailure(content) : { output: content }
  const shown = output.filter(block => block.type !== "text" || block.text.trim())
  const blocks = shown.map(block =>
    block.type === "text"
      ? text(shortenOutput(block.text, call))
      : // A link would stand below the answer, as if the picture that the agent only looked at were a result.
        { type: "image", uri: pathToFileURL(block.path).href, mimeType: block.mimeType },
  )
  return toolUpdate(call, {
    status: isError ? "failed" : "completed",
    content: blocks.map(block => ({ type: "content", content: block })),
    ...(error && { error: shortenOutput(error, call) }),
    // The page compares a written file with its former text, if that was stored. `apply_patch` can replace whole files,
    // too.
    ...(modified && (call.name === "write" || before) ? { rawOutput: { modified, before } } : undefined),
  })
}

export const summaryUpdate = (messageId: string): Update => ({ sessionUpdate: "summary", messageId })

export const missedImagesUpdate = (messageId: string): Update => ({
  sessionUpdate: "missed_pictures",
  messageId,
})

export const smallWindowUpdate = (messageId: string): Update => ({ sessionUpdate: "little_room", messageId })

export const noToolsUpdate = (messageId: string): Update => ({ sessionUpdate: "only_talks", messageId })

export const planUpdate = (entries: PlanEntry[]): Update => ({ sessionUpdate: "plan", entries })

/** Returns the updates by which an open chat shows an event. */
export function updatesFor(event: RunEvent): Update[] {
  switch (event.type) {
    case "text":
      return [textChunk(event.messageId, text(event.delta), event.goesOn)]
    case "summed up":
      return [summaryUpdate(event.messageId)]
    case "pictures missed":
      return [missedImagesUpdate(event.messageId)]
    case "little room":
      return [smallWindowUpdate(event.messageId)]
    case "only talks":
      return [noToolsUpdate(event.messageId)]
    case "thought":
      return thoughtChunks(event.messageId, event.delta)
    case "tool started":
      return [toolStartedUpdate(event)]
    // The call doesn't run before the user has allowed it.
    case "question":
      return [toolStatus(event.toolCall, "pending")]
    case "question answered":
      return event.allowed ? [toolStatus(event.toolCall, "in_progress")] : []
    case "approval":
      return event.status === "denied"
        ? []
        : [toolStatus(event, event.status === "pending" ? "pending" : "in_progress")]
    case "tool output":
      return [
        toolUpdate(event, {
          content: [{ type: "content", content: text(shortenOutput(event.output, event)) }],
        }),
      ]
    case "tool ended":
      return [toolEndedUpdate(event, event.content, event.isError, event.details)]
    case "plan":
      return [planUpdate(event.entries)]
    case "test acp update":
      return [event.update as Update]
    default:
      return []
  }
}
