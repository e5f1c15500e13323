import type { ModelPart } from "./model.ts"

const usualTag = "<think>"
/** Amazon's for this model. Others write it where the user asks for it, and then it belongs to the answer. */
const tagsOf = (model: string) => (/gpt-oss/i.test(model) ? [usualTag, "<reasoning>"] : [usualTag])

/** Models that close a thought which they have not begun: LM Studio loses their first tag. Forgotten with the program's end. */
const beginInThought = new Set<string>()

const code = /```.*?(```|$)|`[^`\n]*`?/gs

/** Words that end a thought without its beginning. In quotes or in code the tag is only written about. */
function isTagLost(words: string): boolean {
  const bare = words.replace(code, "")
  return /[^"']<\/think>/.test(` ${bare}`) && !bare.includes(usualTag)
}

/** LM Studio, among others, leaves a model's thought in its words, between two tags at their beginning. */
export function takeThoughtsApart(model: string) {
  const tags = tagsOf(model)
  let place: "before" | "thought" | "behind" | "words" = "before"
  /** What may become a tag, or blanks that may be all there is. */
  let held = ""
  let thought = ""
  let words = ""
  let end = "</think>"
  return function* (part: ModelPart): Generator<ModelPart> {
    if (part.type !== "text") {
      if (held) yield { type: place === "thought" ? "thought" : "text", delta: held }
      if (part.type === "tool call") place = "words"
      if (part.type === "finished" && isTagLost(words)) beginInThought.add(model)
      // Who never closes a thought has given the answer in it.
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
