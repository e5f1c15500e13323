import { makesCalls, noteCall } from "./calling-habit.ts"
import { callsIn, type WrittenCall } from "./calls-in-words.ts"
import type { ModelRequest } from "./model.ts"
import { hasPicture } from "./picture-places.ts"

const unasked =
  "where the user can't be asked, a command has to be a proper call, and this one was written as text"

/**
 * The calls with which a reply ends as a part of its words: many small models write them so, or their server doesn't
 * know their form, and nothing would happen. What only quotes something that the model was given is none. `invalid`
 * says why one is not to run.
 */
export function writtenCalls(
  model: string,
  words: string,
  { instructions, messages, tools, mayAsk }: ModelRequest,
): (WrittenCall & { invalid?: string })[] {
  const calls = callsIn(words)
  // Nobody can tell what is written in a picture.
  if (!calls.length || messages.some((_, index) => hasPicture(messages, index))) return []
  const given = [
    instructions,
    ...messages.flatMap(({ role, content }) => (role === "assistant" ? [] : [content])),
  ].map(plain)
  const isOwn = ({ name }: WrittenCall) =>
    tools.some(tool => tool.name === name) && !given.some(text => mayHold(name, text))
  if (!calls.every(isOwn)) return []
  const isExplained = makesCalls(model)
  noteCall(model, messages, false)
  if (isExplained) return []
  // A list that somebody wants in JSON can look like a call. Asked about it, the user sees that.
  return calls.map(call => (call.name === "exec" && !mayAsk ? { ...call, invalid: unasked } : call))
}

/** Without the codes that a model reads as a quote, a blank or the end of a line. */
const plain = (given: unknown) =>
  JSON.stringify(given).replace(/\\(?:u[\da-f]{4}|[nrt])|&#?\w+;|%[\da-f]{2}/gi, " ")

/** Whether a call of the tool may stand there, in any format: a model quotes it in its own. */
const mayHold = (tool: string, text: string) =>
  /argument|parameter/i.test(text) &&
  new RegExp(`(?:name|function|tool)[^\\w:=>]*[:=>]\\W*${tool}(?![\\w-])`, "i").test(text)
