import type { ContentBlock, SessionNotification } from "@agentclientprotocol/sdk"
import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { stableJson } from "../../gateway/stable-json.ts"

export type SessionUpdate = SessionNotification["update"] & Record<string, unknown>

interface RecordedMessage {
  text: string
  /** The number of images, links and other blocks without text. */
  otherBlocks: number
}

/**
 * All updates of a session that the page has got under one generation. Replays are compared with them, and a page that
 * was reloaded gets all of them.
 */
export class UpdateRecord {
  readonly generation: number
  /** Consecutive pieces of a text are joined, and so are consecutive updates of a tool call. */
  readonly envelopes: AcpSessionUpdateEnvelope[] = []
  readonly messages = new Map<string, RecordedMessage>()
  /** All states that each tool call has had, by its id. */
  readonly toolStates = new Map<string, Set<unknown>>()
  readonly others = new Set<string>()

  constructor(generation: number) {
    this.generation = generation
  }

  add(envelope: AcpSessionUpdateEnvelope): void {
    const update = envelope.notification.update as SessionUpdate
    if (this.#isRepeatedPrompt(update)) return
    this.#keep(envelope, update)
    const { toolCallId, status } = update
    const id = messageIdOf(update)
    if (isWholeMessage(update)) {
      if (id) this.messages.set(id, summarize(update.content))
    } else if (isChunk(update)) {
      if (id) this.#extend(id, update.content)
    } else if (isToolCall(update)) {
      const states = this.toolStates.get(toolCallId as string) ?? new Set()
      this.toolStates.set(toolCallId as string, states.add(status))
    } else this.others.add(otherKey(update))
  }

  /** Whether an update repeats a prompt's text, as the agent does if the prompt is sent to it again. */
  #isRepeatedPrompt(update: SessionUpdate): boolean {
    const text = update.sessionUpdate === "user_message_chunk" && textOfBlock(update.content)
    return Boolean(text) && this.messages.get(messageIdOf(update) ?? "")?.text === text
  }

  #extend(id: string, content: unknown): void {
    const message = this.messages.get(id) ?? { text: "", otherBlocks: 0 }
    const text = textOfBlock(content)
    if (text === undefined) message.otherBlocks++
    else message.text += text
    this.messages.set(id, message)
  }

  #keep(envelope: AcpSessionUpdateEnvelope, update: SessionUpdate): void {
    const last = this.envelopes.at(-1)
    const joined = last && mergeUpdates(last, envelope, update)
    if (joined) this.envelopes[this.envelopes.length - 1] = joined
    else this.envelopes.push(envelope)
  }
}

/** Reasoning isn't joined: the page shows each piece as a block. */
const growingTexts = new Set<unknown>(["user_message_chunk", "agent_message_chunk"])

/** Merges two updates, if the second only continues the first. Otherwise returns undefined. */
function mergeUpdates(
  last: AcpSessionUpdateEnvelope,
  next: AcpSessionUpdateEnvelope,
  update: SessionUpdate,
): AcpSessionUpdateEnvelope | undefined {
  const earlier = last.notification.update as SessionUpdate
  const joined =
    last.historical === next.historical && (mergeTexts(earlier, update) ?? mergeToolUpdates(earlier, update))
  if (!joined) return undefined
  return { ...last, notification: { ...last.notification, update: joined as SessionNotification["update"] } }
}

function mergeTexts(earlier: SessionUpdate, update: SessionUpdate): object | undefined {
  const { sessionUpdate, messageId, content } = earlier
  if (!growingTexts.has(sessionUpdate) || sessionUpdate !== update.sessionUpdate) return undefined
  if (messageId === undefined || messageId !== update.messageId) return undefined
  const [before, after] = [textOfBlock(content), textOfBlock(update.content)]
  if (before === undefined || after === undefined) return undefined
  return { ...earlier, content: { ...(content as object), text: before + after } }
}

/** An update of a tool call only replaces the fields that it contains. */
function mergeToolUpdates(earlier: SessionUpdate, update: SessionUpdate): object | undefined {
  const isSameCall = isToolCall(earlier) && isToolCall(update) && earlier.toolCallId === update.toolCallId
  return isSameCall ? { ...earlier, ...update, sessionUpdate: earlier.sessionUpdate } : undefined
}

const chunkKinds = new Set<unknown>([
  "user_message_chunk",
  "agent_message_chunk",
  "agent_thought_chunk",
  "tool_call_content_chunk",
])

export const isChunk = (update: SessionUpdate) => chunkKinds.has(update.sessionUpdate)

export const isWholeMessage = ({ sessionUpdate }: SessionUpdate) =>
  (sessionUpdate as string) === "user_message" || (sessionUpdate as string) === "agent_message"

export const isToolCall = ({ sessionUpdate }: SessionUpdate) =>
  sessionUpdate === "tool_call" || sessionUpdate === "tool_call_update"

/** Returns a key for the message, which is the same whether it arrives in pieces or as a whole. */
export function messageIdOf({ sessionUpdate, messageId, toolCallId }: SessionUpdate): string | undefined {
  const id = (sessionUpdate as string) === "tool_call_content_chunk" ? toolCallId : messageId
  return typeof id === "string" ? `${sessionUpdate.replace(/_chunk$/, "")} ${id}` : undefined
}

export function textOfBlock(content: unknown): string | undefined {
  const block = content as ContentBlock | undefined
  return block?.type === "text" && typeof block.text === "string" ? block.text : undefined
}

export function summarize(content: unknown): RecordedMessage {
  const texts = (Array.isArray(content) ? content : []).map(textOfBlock)
  return {
    text: texts.join(""),
    otherBlocks: texts.filter(text => text === undefined).length,
  }
}

/** Returns a key to compare other updates by. For a plan, only its entries count. */
export function otherKey(update: SessionUpdate): string {
  return update.sessionUpdate === "plan" ? `plan ${stableJson(update.entries)}` : stableJson(update)
}
