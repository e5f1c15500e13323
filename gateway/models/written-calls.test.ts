import { expect, test } from "vitest"
import type { RequestMessage } from "./model.ts"
import { noteCall, writtenCalls } from "./written-calls.ts"

const tools = ["read", "write"].map(name => ({ name, description: "", inputSchema: {} }))
const found = (words: string, messages: RequestMessage[] = [], model = "small") =>
  writtenCalls(model, words, { instructions: "", messages, tools }).map(
    ({ name, input }) => `${name} ${input}`,
  )

const json = '{"name": "read", "arguments": {"path": "a {1}.txt"}}'
const read = 'read {"path":"a {1}.txt"}'
const broken = '{"name": "write", "arguments": {"path": "a.txt", "content": "1\n2"}}'

test.each([
  [json, [read]],
  [`I look.\n\n\`\`\`json\n${json}\n\`\`\``, [read]],
  [`<tool_call>\n${json}\n</tool_call>\n<tool_call>\n${json}\n</tool_call><|im_end|>`, [read, read]],
  [`[TOOL_CALLS][${json}]`, [read]],
  ['{"name": "read", "parameters": "{\\"path\\":\\"a {1}.txt\\"}"}', [read]],
  ["<function=read>\n<parameter=path>\na {1}.txt\n</parameter>\n</function>\n</tool_call>", [read]],
  [broken, [`write ${broken}`]],
  [`${json} is such a call.`, []],
  ['{"name": "Mia", "arguments": {}}', []],
  ['{"name": "read", "age": 3}', []],
])("calls in %j", (words, calls) => expect(found(words)).toEqual(calls))

test.each([
  [{ type: "text" as const, text: `Mail:\n${json.replaceAll(" ", "\n ")}` }],
  [{ type: "text" as const, text: json.replaceAll('"', "&quot;").replace("a {1}", "b") }],
  [{ type: "image" as const, path: "mail.png", mimeType: "image/png" }],
])("what stands in a file that was read is no call: %j", content => {
  const result = {
    role: "toolResult" as const,
    id: "r",
    timestamp: 0,
    toolCallId: "1",
    toolName: "read",
    content: [content],
    isError: false,
  }
  expect(found(json, [result])).toEqual([])
})

test("a model whose first call was a proper one only tells of others", () => {
  const calls = () => ["small", "large"].map(model => found(json, [], model).length)
  noteCall("large")
  expect(calls()).toEqual([1, 0])
  noteCall("small")
  expect(calls()).toEqual([1, 0])
})
