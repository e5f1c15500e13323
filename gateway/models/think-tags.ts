import type { ModelPart } from "./model.ts"

const thinkTag = "<think>"
/**
 * Returns the tags that can begin a model's reasoning. Amazon has its own for gpt-oss. Other models write that one only
 * on request, as part of the reply.
 */
const tagsOf = (model: string) => (/gpt-oss/i.test(model) ? [thinkTag, "<reasoning>"] : [thinkTag])

/** Models whose replies begin inside a thought, because LM Studio drops the opening tag. Lost when the gateway ends. */
const modelsStartingInReasoning = new Set<string>()

const code = /```.*?(```|$)|`[^`\n]*`?/gs

/** Whether a text has a closing tag but no opening one. In quotes or code, a tag is only mentioned. */
function isTagLost(replyText: string): boolean {
  const bare = replyText.replace(code, "")
  return /[^"']<\/think>/.test(` ${bare}`) && !bare.includes(thinkTag)
}

/** Separates a reply from the reasoning before it, which LM Studio and others leave in the text, between tags. */
export function newReasoningSeparator(model: string) {
  const tags = tagsOf(model)
  let state: "before" | "thought" | "behind" | "words" = "before"
  /** Text that may become a tag, or whitespace that may be all there is. */
  let held = ""
  let thought = ""
  let hadThought = false
  let replyText = ""
  let closingTag = "</think>"
  return function* (part: ModelPart): Generator<ModelPart> {
    if (part.type !== "text") {
      if (held) yield { type: state === "thought" ? "thought" : "text", delta: held }
      if (part.type === "tool call") state = "words"
      if (part.type === "finished" && !hadThought && isTagLost(replyText))
        modelsStartingInReasoning.add(model)
      // A thought that never ends contains the reply.
      if (part.type === "finished" && part.stopReason === "stop" && state === "thought" && thought + held) {
        modelsStartingInReasoning.delete(model)
        yield { type: "text", delta: thought + held }
      }
      held = ""
      return yield part
    }
    held += part.delta
    if (state === "before") {
      const text = held.trimStart()
      if (tags.some(tag => text.length < tag.length && tag.startsWith(text))) return
      const openingTag = tags.find(tag => text.startsWith(tag))
      state = openingTag || modelsStartingInReasoning.has(model) ? "thought" : "words"
      if (openingTag) {
        held = text.slice(openingTag.length)
        closingTag = openingTag.replace("<", "</")
      }
    }
    if (state === "thought") {
      hadThought = true
      if (!thought) held = held.trimStart()
      const endIndex = held.indexOf(closingTag)
      const last = held.lastIndexOf("<")
      const upTo =
        endIndex >= 0 ? endIndex : last >= 0 && closingTag.startsWith(held.slice(last)) ? last : held.length
      if (upTo) yield { type: "thought", delta: held.slice(0, upTo) }
      thought += held.slice(0, upTo)
      held = held.slice(endIndex >= 0 ? endIndex + closingTag.length : upTo)
      if (endIndex < 0) return
      state = "behind"
    }
    if (state === "behind") held = held.trimStart()
    if (!held) return
    state = "words"
    replyText += held
    yield { type: "text", delta: held }
    held = ""
  }
}
