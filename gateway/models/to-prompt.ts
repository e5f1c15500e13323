import { type ImageBlock, type TextBlock, textIn } from "../protocol/messages.ts"
import { assistantParts, toValidToolName } from "./assistant-parts.ts"
import { hasSendableImage, isShownAgain, isUnanswered, newestImagesIndex } from "./image-history.ts"
import type { CallOptions } from "./language-model.ts"
import type { ModelRequest, RequestMessage } from "./model.ts"
import type { Quirks } from "./model-quirks.ts"
import { maxSide } from "./read-image.ts"
import { shortenResult } from "./shorten-result.ts"
import { imageBytes } from "./upload-timeout.ts"
import { joinTexts, userParts } from "./user-parts.ts"
import type { VisionSupport } from "./vision-support.ts"

type Prompt = CallOptions["prompt"]

/** The model that a request is for, with its quirks and limits. */
export type TargetModel = VisionSupport & {
  provider: string
  id: string
  quirks: Quirks
  /** The context window, in tokens. */
  contextWindow: number
}

/** Bytes. The limit for all images together, as base64: Claude accepts requests of up to 32 MB. */
const maxBytes = 28 * 1024 * 1024
/** Pixels. The longest sides to try until all images fit, for instance thirty photos. */
const sides = [maxSide, 1400, 1000, 700]
/**
 * Caches the size that fitted, by the id of the first message with an image: otherwise each step would try all sizes
 * again.
 */
const cachedSides = new Map<string, number>()

/** Converts a conversation to the SDK's format. */
export async function toPrompt(request: ModelRequest, target: TargetModel): Promise<Prompt> {
  const { messages } = request
  const first = messages.find(
    (_, index) => hasSendableImage(messages, index) && !whyHidden(target, messages, index),
  )
  const { id = "" } = first ?? {}
  let prompt: Prompt = []
  for (const side of sides.slice(sides.indexOf(cachedSides.get(id) ?? maxSide))) {
    prompt = await withImages(request, target, side)
    if (side !== maxSide) cachedSides.set(id, side)
    if (imageBytes(prompt) <= maxBytes) break
  }
  return prompt
}

async function withImages(
  { instructions, messages }: ModelRequest,
  target: TargetModel,
  side: number,
): Promise<Prompt> {
  let prompt: Prompt = [{ role: "system", content: instructions.toWellFormed() }]
  const currentTurn = messages.findLastIndex(message => message.role === "user")
  const { onlyCommonTypes } = target
  let results: (TextBlock | ImageBlock)[] = []
  for (const [index, message] of messages.entries()) {
    const hiddenReason = whyHidden(target, messages, index)
    if (message.role === "toolResult") {
      const text = shortenResult(textIn(message.content), target.contextWindow)
      const output = {
        type: message.isError ? ("error-text" as const) : ("text" as const),
        value: text.trim() ? text : "(nothing)",
      }
      const { toolCallId } = message
      const result = {
        type: "tool-result" as const,
        toolCallId,
        toolName: toValidToolName(message.toolName),
        output,
      }
      const last = prompt.at(-1)
      if (target.quirks.has("callsAsText"))
        results.push({ type: "text", text: `Result of ${message.toolName}:\n${output.value}` })
      // Google wants the results of one reply in one message.
      else if (last?.role === "tool") last.content.push(result)
      else prompt.push({ role: "tool", content: [result] })
      for (const block of message.content) {
        if (block.type !== "image") continue
        const text = `[Picture ${block.path}: only your latest look at this file shows it]`
        results.push(!hiddenReason && isShownAgain(messages, index, block) ? { type: "text", text } : block)
      }
      // Not every provider accepts images as a result, and nothing may come between two results, so the images follow
      // in a user message.
      if (messages[index + 1]?.role !== "toolResult" && results.length) {
        appendOrMerge(prompt, {
          role: "user",
          content: await userParts(results, { hiddenReason, onlyCommonTypes, side }),
        })
        results = []
      }
    } else if (message.role === "user") {
      appendOrMerge(prompt, {
        role: "user",
        content: await userParts(message.content, { hiddenReason, onlyCommonTypes, side }),
      })
    } else {
      const content = assistantParts(message, target, index > currentTurn)
      if (content.length) appendOrMerge(prompt, { role: "assistant", content })
    }
  }
  for (const message of prompt) if (message.role === "user") message.content = joinTexts(message.content)
  if (target.quirks.has("singleCalls")) prompt = splitCalls(prompt)
  if (target.quirks.has("signedCalls")) addThoughtSignatures(prompt)
  if (target.quirks.has("replyAfterTools")) addRepliesAfterTools(prompt)
  // Enables Anthropic's prompt caching up to these messages. Other providers ignore it.
  for (const message of [prompt[0]!, prompt.at(-1)!]) {
    message.providerOptions = { anthropic: { cacheControl: { type: "ephemeral" } } }
  }
  return prompt
}

/**
 * Appends a message, or merges it with the last one if that is from the same side. Some local models reject two in a
 * row, which a failed reply leaves behind.
 */
function appendOrMerge(prompt: Prompt, message: Extract<Prompt[number], { role: "user" | "assistant" }>) {
  const last = prompt.at(-1)
  if (last?.role === message.role) (last.content as object[]).push(...message.content)
  else prompt.push(message)
}

/** Returns why a message's images aren't sent, as the model reads it, or undefined if they are. */
function whyHidden(
  { seesImages, onlyNewest }: VisionSupport,
  messages: RequestMessage[],
  index: number,
): string | undefined {
  if (!seesImages) return "which this model cannot see"
  const isLeftOut = isUnanswered(messages, index) || (onlyNewest && index < newestImagesIndex(messages))
  return isLeftOut ? "which the tool read can show again" : undefined
}

/**
 * Replaces lost thought signatures with Google's value for skipping the check, in OpenRouter's format. One covers all
 * calls of a reply.
 */
function addThoughtSignatures(prompt: Prompt) {
  for (const message of prompt) {
    const call = message.role === "assistant" && message.content.find(part => part.type === "tool-call")
    if (!call) continue
    const data = "skip_thought_signature_validator"
    const signature = {
      type: "reasoning.encrypted",
      data,
      id: call.toolCallId,
      format: "google-gemini-v1",
      index: 0,
    }
    message.providerOptions = { openaiCompatible: { reasoning_details: [signature] } }
  }
}

function addRepliesAfterTools(prompt: Prompt) {
  for (let index = prompt.length - 1; index > 0; index--) {
    if (prompt[index]!.role === "user" && prompt[index - 1]!.role === "tool")
      prompt.splice(index, 0, { role: "assistant", content: [{ type: "text", text: "I see." }] })
  }
}

/** Gives each call a message of its own, followed by its result. */
const splitCalls = (prompt: Prompt): Prompt =>
  prompt.flatMap((message, index): Prompt => {
    if (message.role === "tool") return []
    const next = prompt[index + 1]
    if (message.role !== "assistant" || next?.role !== "tool") return [message]
    const others = message.content.filter(part => part.type !== "tool-call")
    const calls = message.content.filter(part => part.type === "tool-call")
    return calls.flatMap((call, position): Prompt => {
      const { toolCallId } = call
      const results = next.content.filter(part => "toolCallId" in part && part.toolCallId === toolCallId)
      return [
        { role: "assistant", content: position ? [call] : [...others, call] },
        { role: "tool", content: results },
      ]
    })
  })
