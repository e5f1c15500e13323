import { randomUUID } from "node:crypto"
import { messageOf } from "../core/error-message.ts"
import type { Model, ModelPart, ModelRequest } from "../models/model.ts"
import { shouldReportSmallWindow } from "../models/ollama/find-context-window.ts"
import type { AssistantMessage, ThinkingBlock } from "../protocol/messages.ts"
import type { RunEvent } from "../protocol/run-events.ts"
import { continuesTruncatedText } from "../sessions/continued-text.ts"
import { readRecords, SessionGone } from "../sessions/transcript.ts"
import { coerceArguments, resolveToolName } from "../tools/coerce-arguments.ts"
import { findTool } from "../tools/index.ts"
import type { ActiveRun } from "./active-run.ts"
import { isFirstAfterSummary } from "./compaction.ts"
import { callsOf } from "./conversation.ts"
import { emit } from "./emit.ts"

export type Reply = {
  message: AssistantMessage
  /** Why the arguments of a call couldn't be parsed, by call id. */
  parseErrors: Map<string, string>
}

const truncatedCallError =
  "the call reached your output limit before it was whole. Write the beginning of a long text first, and add each further part " +
  "with apply_patch: lines with + alone go to the end of the file"

/** Sends one request, streams the reply to the listeners, and writes it to the transcript when it is complete. */
export async function streamReply(run: ActiveRun, model: Model, request: ModelRequest): Promise<Reply> {
  const message: AssistantMessage = {
    role: "assistant",
    id: randomUUID(),
    timestamp: Date.now(),
    content: [],
    provider: model.provider,
    model: model.id,
  }
  const reply = { message, parseErrors: new Map<string, string>() }
  const followsSummary = isFirstAfterSummary(run.sessionKey)
  const goesOn = continuesTruncatedText(readRecords(run.sessionKey))
  const isShown = /acp|chat/.test(run.origin)
  const isFirstWithoutTools =
    isShown && !request.tools.length && !run.isGuest && !hasReportedNoTools(run, model)
  run.draft = message
  for await (const part of model.reply(request, run.abortController.signal)) {
    run.abortController.signal.throwIfAborted()
    if (followsSummary && !message.afterSummary && part.type !== "finished" && part.type !== "event") {
      message.afterSummary = true
      emitOrExplain(run, { type: "summed up", messageId: message.id })
    }
    if (isShown && shouldReportSmallWindow(model)) {
      message.littleRoom = true
      emitOrExplain(run, { type: "little room", messageId: message.id })
    }
    if (isFirstWithoutTools && !message.onlyTalks) {
      message.onlyTalks = true
      emitOrExplain(run, { type: "only talks", messageId: message.id })
    }
    applyPart(run, reply, part, goesOn)
  }
  run.abortController.signal.throwIfAborted()
  if (message.stopReason === "length") {
    for (const id of reply.parseErrors.keys()) reply.parseErrors.set(id, truncatedCallError)
  }
  if (callsOf(message).length) message.stopReason = "toolUse"
  else if (message.stopReason !== "length") message.stopReason = "stop"
  message.timestamp = Date.now()
  emitOrExplain(run, { type: "message", message })
  run.draft = undefined
  return reply
}

const hasReportedNoTools = ({ sessionKey }: ActiveRun, { id }: Model) =>
  readRecords(sessionKey).some(record => {
    const message = record.type === "message" ? record.message : undefined
    return message?.role === "assistant" && message.onlyTalks && message.model === id
  })

function emitOrExplain(run: ActiveRun, event: RunEvent) {
  try {
    emit(run, event)
  } catch (error) {
    if (error instanceof SessionGone) throw error
    throw new Error(`This reply could not be saved. ${messageOf(error)}`)
  }
}

function applyPart(run: ActiveRun, { message, parseErrors }: Reply, part: ModelPart, goesOn: boolean) {
  const { content, id: messageId } = message
  const last = content.at(-1)
  switch (part.type) {
    case "text": {
      if (last?.type === "text") last.text += part.delta
      else content.push({ type: "text", text: part.delta })
      const text = joinUnlessSingle(
        content.flatMap(block => (block.type === "text" ? [block.text] : [])),
        "",
      )
      emitOrExplain(run, { type: "text", messageId, delta: part.delta, text, goesOn })
      break
    }
    case "thought": {
      const isContinued = last?.type === "thinking" && !last.providerOptions
      const isFirst = !content.some(block => block.type === "thinking")
      if (isContinued) last.thinking += part.delta
      else content.push({ type: "thinking", thinking: part.delta })
      const text = joinUnlessSingle(
        content.flatMap(block => (block.type === "thinking" ? [block.thinking] : [])),
        "\n\n",
      )
      const delta = isContinued || isFirst ? part.delta : `\n\n${part.delta}`
      emitOrExplain(run, { type: "thought", messageId, delta, text })
      break
    }
    case "thought ended":
      if (part.providerOptions) endReasoning(content, part.providerOptions)
      break
    case "pictures missed":
      message.missedPictures = true
      emitOrExplain(run, { type: "pictures missed", messageId })
      break
    case "tool call": {
      const { asText, providerOptions } = part
      const name = resolveToolName(part.name)
      const id = newCallId()
      content.push({
        type: "toolCall",
        id,
        name,
        arguments: coerceArguments(findTool(name), part.arguments),
        ...(asText && { asText }),
        ...(providerOptions && { providerOptions }),
      })
      if (part.parseError) parseErrors.set(id, part.parseError)
      break
    }
    case "finished":
      message.stopReason = part.stopReason
      if (part.usage) message.usage = part.usage
      break
    case "event":
      emit(run, part.event)
  }
}

/**
 * Replaces the provider's ids: some restart at 0 with each reply, and each provider rejects the format of others when a
 * chat continues with another model. Nine letters and digits suit them all.
 */
const newCallId = () => randomUUID().replaceAll("-", "").slice(0, 9)

/** Avoids `join` for a single text, which would copy it for each of thousands of pieces. */
const joinUnlessSingle = (texts: string[], between: string) =>
  texts.length === 1 ? texts[0]! : texts.join(between)

function endReasoning(
  content: AssistantMessage["content"],
  providerOptions: ThinkingBlock["providerOptions"],
) {
  const last = content.at(-1)
  if (last?.type === "thinking" && !last.providerOptions) last.providerOptions = providerOptions
  else content.push({ type: "thinking", thinking: "", providerOptions })
}
