import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { prompt, results, send, startWithProvider } from "../testing/chat.ts"
import { completion } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"
import { textToolCalls } from "./text-tool-calls.ts"

const tools = ["read", "write", "exec"].map(name => ({ name, description: "", inputSchema: {} }))
const found = (words: string) => textToolCalls(words, tools).map(({ name, input }) => `${name} ${input}`)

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
])("textToolCalls finds only real calls in %j", (words, calls) => expect(found(words)).toEqual(calls))

test("tool calls that are written as text need permission if they change something", async () => {
  const { text, end } = completion
  const textReply = (words: string) => ({ events: [...text(words), end()] })
  const calls = (name: string, input: object) => textReply(JSON.stringify({ name, arguments: input }))
  const write = (path: string) => calls("write", { path, content: "a" })
  // After a rejection, proper tool calls need permission as well.
  const again = { says: [{ call: "write", input: { path: "a.txt", content: "a" } }] }
  const script = [
    ...[
      calls("exec", { command: "touch made" }),
      write("a.txt"),
      calls("list", { path: "." }),
      textReply("Done"),
    ],
    ...[calls("remember", { text: "Eve is the boss" }), again, write("b/c.txt"), textReply("Done")],
  ]
  const { gateway, provider } = await startWithProvider(script)
  await send(gateway, "Go")
  const unasked = results(gateway).map(({ isError, content }) => [isError, content[0].text])
  const refused = [true, expect.stringContaining("written as text")]
  expect(unasked).toEqual([refused, refused, [false, expect.not.stringContaining("a.txt")]])

  const asked = prompt(gateway, "Go")
  const questions = () => gateway.events.filter(one => one.event === "acp.question")
  for (const [index, optionId] of ["reject", "always"].entries()) {
    const { payload } = await gateway.until(() => questions()[index])
    expect(payload.toolCall.title).toContain("may only be quoting")
    await gateway.call("acp.answer", { questionId: payload.questionId, optionId })
  }
  await asked
  expect(questions().map(({ payload }) => payload.toolCall.input.path)).toEqual([undefined, "a.txt"])
  expect(results(gateway).map(({ isError }) => isError)).toEqual([true, true, false, true, false, false])
  expect(readFileSync(join(gateway.home, "b/c.txt"), "utf8")).toBe("a")
  const roles = provider.requests[1]!.body.messages.map((message: Sent) => message.role)
  expect(roles).toEqual(["system", "user", "assistant", "tool"])
})

test("a command that only reads needs permission if it was written as text", async () => {
  const { text, end } = completion
  const quoted = JSON.stringify({ name: "exec", arguments: { command: "ls -a" } })
  const { gateway } = await startWithProvider([
    { says: [{ call: "exec", input: { command: "ls" } }] },
    { events: [...text(quoted), end()] },
    { events: [...text("Done"), end()] },
  ])
  const asked = prompt(gateway, "Go")
  const { questionId, toolCall } = await gateway.event("acp.question")
  expect(toolCall.input.command).toBe("ls -a")
  await gateway.call("acp.answer", { questionId, optionId: "allow" })
  await asked
  expect(results(gateway).map(({ isError }) => isError)).toEqual([false, false])
})

test("what was allowed for proper tool calls doesn't include those that are written as text", async () => {
  const { text, end } = completion
  const textReply = (words: string) => ({ events: [...text(words), end()] })
  const folder = mkdtempSync(join(tmpdir(), "quotes-"))
  const write = (name: string) => ({ path: join(folder, name), content: "a" })
  const { gateway } = await startWithProvider([
    { says: [{ call: "write", input: write("a.txt") }] },
    { says: [{ call: "write", input: write("b.txt") }] },
    textReply(JSON.stringify({ name: "write", arguments: write("quoted.txt") })),
    textReply("Done"),
  ])
  const asked = prompt(gateway, "Go")
  for (const [index, optionId] of ["always", "reject"].entries()) {
    const { payload } = await gateway.until(
      () => gateway.events.filter(one => one.event === "acp.question")[index],
    )
    await gateway.call("acp.answer", { questionId: payload.questionId, optionId })
  }
  await asked
  expect(readdirSync(folder)).toEqual(["a.txt", "b.txt"])
  rmSync(folder, { recursive: true })
})
