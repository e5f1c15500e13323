import type { ModelPart } from "./model.ts"

const usualTag = "<think>"
/** Amazon puts gpt-oss's reasoning into its own tag. Other models write it only on request, as part of the answer. */
const tagsOf = (model: string) => (/gpt-oss/i.test(model) ? [usualTag, "<reasoning>"] : [usualTag])

/** Models whose replies begin inside a thought, because LM Studio drops the opening tag. Lost when the program ends. */
const beginInThought = new Set<string>()

const code = /```.*?(```|$)|`[^`\n]*`?/gs

/** Whether a text has a closing tag but no opening one. In quotes or code, a tag is only mentioned. */
function isTagLost(words: string): boolean {
  const bare = words.replace(code, "")
  return /[^"']<\/think>/.test(` ${bare}`) && !bare.includes(usualTag)
}

/** Separates a reply from the reasoning before it, which LM Studio and others leave in the text, between tags. */
export function takeThoughtsApart(model: string) {
  const tags = tagsOf(model)
  let place: "before" | "thought" | "behind" | "words" = "before"
  /** Text that may become a tag, or whitespace that may be all there is. */
  let held = ""
  let thought = ""
  let words = ""
  let end = "</think>"
  return function* (part: ModelPart): Generator<ModelPart> {
    if (part.type !== "text") {
      if (held) yield { type: place === "thought" ? "thought" : "text", delta: held }
      if (part.type === "tool call") place = "words"
      if (part.type === "finished" && isTagLost(words)) beginInThought.add(model)
      // A thought that never ends contains the answer.
      if (part.type === "finished" && part.stopReason === "stop" && place === "thought" && thought + held) {
        beginInThought.delete(model)
        yield { type: "text", delta: thought + held }
      }
      held = ""
      return yield part
    }
    held += part.delta
    if (place === "before") {
      const text = held.trimStart()
      if (tags.some(tag => text.length < tag.length && tag.startsWith(text))) return
      const begin = tags.find(tag => text.startsWith(tag))
      place = begin || beginInThought.has(model) ? "thought" : "words"
      if (begin) {
        held = text.slice(begin.length)
        end = begin.replace("<", "</")
      }
    }
    if (place === "thought") {
      words = usualTag
      if (!thought) held = held.trimStart()
      const ends = held.indexOf(end)
      const last = held.lastIndexOf("<")
      const upTo = ends >= 0 ? ends : last >= 0 && end.startsWith(held.slice(last)) ? last : held.length
      if (upTo) yield { type: "thought", delta: held.slice(0, upTo) }
      thought += held.slice(0, upTo)
      held = held.slice(ends >= 0 ? ends + end.length : upTo)
      if (ends < 0) return
      place = "behind"
    }
    if (place === "behind") held = held.trimStart()
    if (!held) return
    place = "words"
    words += held
    yield { type: "text", delta: held }
    held = ""
  }
}
