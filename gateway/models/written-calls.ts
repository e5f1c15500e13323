import { isObject } from "../config/parse.ts"
import type { ModelRequest } from "./model.ts"
import { hasPicture } from "./picture-places.ts"

/** `input` is what stands for the arguments, in JSON if the model got it right. */
type Call = { name: string; input: string }
/** `head` is its beginning with the tool's name. */
type Found = Call & { head: string; end: number }

const jsonCall = /\{\s*"(?:name|function|tool)"\s*:\s*"([\w-]+)"\s*,\s*"(?:arguments|parameters)"/g
const taggedCall = /(<function=([\w-]+)>)(.*?)<\/function>/gs
const taggedArgument = /<parameter=(\w+)>\n?(.*?)\n?<\/parameter>/gs
/** What can stand behind a call: the end of code, of a list and of tags. */
const marks = /^(?:[\s`;,\])]|\[\/?\w+\]|<[^<>]*>)*$/

/**
 * Whether the first call of a model was a proper one. Then its words are nothing but words: it explains a call, or
 * tells of one that a mail wants from it. Forgotten with the end of this program.
 */
const makesCalls = new Map<string, boolean>()

export const noteCall = (model: string, isProper = true) =>
  makesCalls.set(model, makesCalls.get(model) ?? isProper)

/**
 * The calls with which a reply ends as a part of its words: many small models write them so, or their server doesn't
 * know their form, and nothing would happen. What only quotes something that the model was given is none.
 */
export function writtenCalls(
  model: string,
  words: string,
  { instructions, messages, tools }: ModelRequest,
): Call[] {
  if (makesCalls.get(model)) return []
  const calls = [...taggedCalls(words), ...jsonCalls(words)]
  const last = calls.at(-1)
  if (!last || !marks.test(words.slice(last.end))) return []
  // Nobody can tell what is written in a picture.
  if (messages.some((_, index) => hasPicture(messages, index))) return []
  const given = plain(JSON.stringify([instructions, ...messages.filter(({ role }) => role !== "assistant")]))
  const isOwn = ({ name, head }: Found) =>
    tools.some(tool => tool.name === name) && !given.includes(plain(head))
  if (!calls.every(isOwn)) return []
  noteCall(model, false)
  return calls.map(({ name, input }) => ({ name, input }))
}

/** A model that quotes a call may write it otherwise: with a web page's "&quot;" as a quote, or translated. */
const plain = (text: string) => text.replace(/\\[nrt]|&#?\w+;|[^\w:=]/g, "")

const taggedCalls = (words: string): Found[] =>
  [...words.matchAll(taggedCall)].map(({ 0: text, 1: head = "", 2: name = "", 3: body = "", index }) => {
    const input = Object.fromEntries([...body.matchAll(taggedArgument)].map(([, key, value]) => [key, value]))
    return { name, input: JSON.stringify(input), head, end: index + text.length }
  })

const jsonCalls = (words: string): Found[] =>
  [...words.matchAll(jsonCall)].map(({ 0: head, 1: name = "", index }) => {
    // Its end is the first bracket with which it can be read.
    for (let end = words.indexOf("}", index) + 1; end > 0; end = words.indexOf("}", end) + 1) {
      const input = argumentsIn(words.slice(index, end))
      if (input) return { name, input, head, end }
    }
    // The model is told why not.
    const end = words.lastIndexOf("}") + 1
    return { name, input: words.slice(index, end), head, end }
  })

function argumentsIn(text: string): string | undefined {
  try {
    const { arguments: given, parameters = given } = JSON.parse(text) as Record<string, unknown>
    return isObject(parameters) ? JSON.stringify(parameters) : String(parameters)
  } catch {
    return undefined
  }
}
