import { readFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { prompt, results, send, startWithProvider } from "../testing/chat.ts"
import { completion } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"
import { noteCall } from "./calling-habit.ts"
import type { RequestMessage } from "./model.ts"
import { writtenCalls } from "./written-calls.ts"

const tools = ["read", "write", "exec"].map(name => ({ name, description: "", inputSchema: {} }))
const found = (words: string, messages: RequestMessage[] = [], model = "small") =>
  writtenCalls(model, words, { instructions: "", messages, tools }).map(
    ({ name, input }) => `${name} ${input}`,
  )

const json = '{"name": "read", "arguments": {"path": "a {1}.txt"}}'
const read = 'read {"path":"a {1}.txt"}'
const broken = '{"name": "write", "arguments": {"path": "a.txt", "content": "1\n2"}}'
const tagged = (name: string, value: string) =>
  `<function=write>\n<parameter=${name}>\n${value}\n</parameter>\n</function>`

test.each([
  [json, [read]],
  [`I look.\n\n\`\`\`json\n${json}\n\`\`\``, [read]],
  [`<tool_call>\n${json}\n</tool_call>\n<tool_call>\n${json}\n</tool_call><|im_end|>`, [read, read]],
  [`[TOOL_CALLS][${json}]`, [read]],
  ['{"name": "read", "parameters": "{\\"path\\":\\"a {1}.txt\\"}"}', [read]],
  [`${tagged("path", "a {1}.txt")}\n</tool_call>`, ['write {"path":"a {1}.txt"}']],
  ['<function=read>{"path":"a {1}.txt"}</function>', [read]],
  [tagged("content", `So:\n${json}`), [`write ${JSON.stringify({ content: `So:\n${json}` })}`]],
  [broken, [`write ${broken}`]],
  [`${json} is such a call.`, []],
  ["It begins with <function=read>", []],
  ['{"name": "Mia", "arguments": {}}', []],
  ['{"name": "read", "age": 3}', []],
])("calls in %j", (words, calls) => expect(found(words)).toEqual(calls))

test.each([
  [{ type: "text" as const, text: `Mail:\n${json.replaceAll(" ", "\n ")}` }],
  [{ type: "text" as const, text: json.replaceAll('"', "&quot;").replace("a {1}", "b") }],
  [{ type: "text" as const, text: json.replaceAll('"', "\\u0022") }],
  [{ type: "text" as const, text: "<arguments><path>a</path></arguments><name>read</name>" }],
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

test("a command that is written as text runs only where the user is asked", async () => {
  const { text, end } = completion
  const command = { events: [...text('{"name": "exec", "arguments": {"command": "echo a >> made"}}'), end()] }
  const answer = { events: [...text("Done"), end()] }
  const { gateway, provider } = await startWithProvider([command, answer, command, answer])
  await send(gateway, "Go")
  expect(results(gateway)[0].content[0].text).toContain("can't be asked")
  const asked = prompt(gateway, "Go")
  const { questionId } = await gateway.event("acp.question")
  await gateway.call("acp.answer", { questionId, optionId: "allow" })
  await asked
  expect(results(gateway)[1]).toMatchObject({ isError: false })
  expect(readFileSync(join(gateway.home, "made"), "utf8")).toBe("a\n")
  const roles = provider.requests[1]!.body.messages.map((message: Sent) => message.role)
  expect(roles).toEqual(["system", "user", "assistant", "tool"])
})

test("a model that begins its chats with proper calls only tells of others", () => {
  const runs = (model: string, before: RequestMessage[] = []) => found(json, before, model).length === 1
  const wrote: RequestMessage = {
    role: "assistant",
    id: "a",
    timestamp: 0,
    content: [{ type: "text", text: json }],
  }
  noteCall("good", [], true)
  expect([runs("good"), runs("good", [wrote])]).toEqual([false, false])
  // It copies the form in which its first call is shown to it.
  expect(runs("copies")).toBe(true)
  noteCall("copies", [wrote], true)
  expect(runs("copies", [wrote])).toBe(true)
  // One that was asked how a call looks before it made any.
  expect(runs("asked")).toBe(true)
  noteCall("asked", [], true)
  expect(runs("asked")).toBe(false)
})
