import { writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { afterEach, expect, test } from "vitest"
import { chatKey, messages, send, start } from "../../testing/chat.ts"
import { startHttpService } from "../../testing/services/http-service.ts"
import { line, type Message, startOllama } from "../../testing/services/ollama.ts"
import { redCircle } from "../../testing/services/red-circle.ts"
import { contextWindowOf } from "../context-window.ts"
import type { RequestMessage } from "../model.ts"
import { providerModel } from "../provider.ts"

const open: { close: () => void }[] = []
afterEach(() => {
  for (const one of open.splice(0)) one.close()
})

async function startWith(...given: Parameters<typeof startOllama>) {
  const ollama = await startOllama(...given)
  open.push(ollama)
  return ollama
}

let count = 0
/** Creates a model with a provider name of its own, since context windows are cached by name. */
function modelAt(baseUrl: string, id = "qwen3:8b") {
  const provider = `ollama-${++count}`
  const settings = {
    provider,
    name: "Ollama",
    id,
    entry: { baseUrl },
    model: { maxTokens: 9000 },
    agentDir: "",
  }
  const model = providerModel(settings)
  const userMessage = (text: string): RequestMessage => ({
    role: "user",
    id: "q",
    timestamp: 0,
    content: [{ type: "text", text }],
  })
  const ask = async (
    conversation: RequestMessage[] = [userMessage("Hi")],
    signal = new AbortController().signal,
  ) => {
    const tools = [{ name: "look", description: "", inputSchema: { type: "object", properties: {} } }]
    return await Array.fromAsync(
      model.reply({ instructions: "Be kind", messages: conversation, tools }, signal),
    )
  }
  return { model, ask, userMessage }
}

const answers = () => [line.text("Hello"), line.end()]

test("reasoning, tool calls, results and images are converted to Ollama's format and back", async () => {
  const { url, asked } = await startWith(() => [
    line.thought("A look"),
    line.call("look", { at: "it" }),
    line.call("look", { at: "that" }),
    line.end(),
  ])
  const image = join(tmpdir(), "circle.png")
  writeFileSync(image, redCircle)
  const { ask, userMessage } = modelAt(`${url}/v1`)
  const question = userMessage("What is it?")
  const parts = await ask([
    {
      ...question,
      content: [...question.content, { type: "image", path: image, mimeType: "image/png" }],
    } as RequestMessage,
  ])
  expect(parts).toMatchObject([
    { type: "thought", delta: "A look" },
    { type: "thought ended" },
    { type: "tool call", name: "look", arguments: { at: "it" } },
    { type: "tool call", name: "look", arguments: { at: "that" } },
    { type: "finished", stopReason: "stop", usage: { output: 20 } },
  ])
  expect(asked[0]!.messages[1]!.images).toEqual([redCircle.toString("base64")])
  const call = { type: "toolCall" as const, id: "1", name: "look", arguments: { at: "it" } }
  const reply = { role: "assistant" as const, id: "a", timestamp: 0, provider: "", content: [call] }
  const result = {
    role: "toolResult" as const,
    id: "r",
    timestamp: 0,
    toolCallId: "1",
    toolName: "look",
    isError: false,
  }
  await ask([question, reply, { ...result, content: [{ type: "text", text: "A circle" }] }])
  expect(asked[1]!.messages.slice(2)).toMatchObject([
    { role: "assistant", tool_calls: [{ function: { name: "look", arguments: { at: "it" } } }] },
    { role: "tool", tool_name: "look", content: "A circle" },
  ])
})

test.each([
  ["with its defaults", {}, 16_384],
  ["with a larger default of the user", { defaultContext: 65_536 }, 65_536],
  ["in a version that doesn't report the window", { isOld: true }, 16_384],
  ["with memory for half of the usual window", { maxContext: 8192 }, 8192],
  ["with memory for only 5000 tokens", { maxContext: 5000 }, 4096],
  ["with a default that doesn't fit into the memory", { defaultContext: 65_536, maxContext: 20_000 }, 16_384],
  ["in the cloud", { isCloud: true, model: "gpt-oss:120b-cloud" }, undefined],
])("Ollama %s (%o) gets the context window %s", async (_, machine, room) => {
  const { url, asked, machine: has } = await startWith(answers, machine)
  const { model, ask } = modelAt(`${url}/v1`, has.model)
  await ask()
  await ask()
  expect(asked.map(({ num_ctx }) => num_ctx)).toEqual([room, room])
  expect(contextWindowOf(model)).toBe(room ?? Infinity)
})

test("concurrent chats use the same context window", async () => {
  const { url, asked } = await startWith(answers)
  const { ask } = modelAt(url)
  const begun = Array.from({ length: 8 }, async (_, index) => {
    await wait(index)
    await ask()
  })
  await Promise.all(begun)
  expect(new Set(asked.map(({ num_ctx }) => num_ctx))).toEqual(new Set([16_384]))
})

test("a chat that waits while another one loads the model can be stopped", async () => {
  const asked = Promise.withResolvers<void>()
  const busy = await startHttpService(() => {
    asked.resolve()
    return new Promise<Response>(() => {})
  })
  open.push(busy)
  const { ask, userMessage } = modelAt(busy.url)
  const stops = [new AbortController(), new AbortController()]
  const [loading, waiting] = stops.map(({ signal }) => ask([userMessage("Hi")], signal))
  await asked.promise
  stops[1]!.abort(new Error("Enough"))
  await expect(waiting).rejects.toThrow("Enough")
  stops[0]!.abort(new Error("Enough"))
  await expect(loading).rejects.toThrow("Enough")
})

test("the context window shrinks if other programs have taken the memory", async () => {
  const { url, asked, machine } = await startWith(answers)
  const { ask } = modelAt(url)
  await ask()
  machine.maxContext = 10_000
  await ask()
  expect(asked.map(({ num_ctx }) => num_ctx)).toEqual([16_384, 8192])
  machine.maxContext = 1000
  await expect(ask()).rejects.toMatchObject({
    kind: "other",
    message: expect.stringContaining("model requires more system memory (9.9 GiB)"),
  })
})

test.each([
  [{ isOld: true }, 20_000],
  [{ isOld: false }, 12_000],
])("a prompt that is too long is rejected, not truncated: %o", async (machine, words) => {
  const { url, asked } = await startWith(answers, machine)
  const { ask, userMessage } = modelAt(url)
  await expect(ask([userMessage("word ".repeat(words))])).rejects.toMatchObject({ kind: "context" })
  expect(asked).toEqual([])
})

test("a missing model fails with its name, and works after it was pulled", async () => {
  const { url, asked, machine } = await startWith(answers)
  const { ask } = modelAt(url, "gemma3:4b")
  await expect(ask()).rejects.toThrow("Ollama answered 404: model 'gemma3:4b' not found")
  machine.model = "gemma3:4b"
  await ask()
  expect(asked[0]!.num_ctx).toBe(16_384)
})

test("missing tool support is recognised", async () => {
  const { url } = await startWith(answers, { hasTools: false })
  await expect(modelAt(url).ask()).rejects.toMatchObject({ kind: "no tools" })
})

test("if Ollama isn't running, the error names its address", async () => {
  const ollama = await startOllama(answers)
  ollama.close()
  const reason = `Ollama could not be reached at ${new URL(ollama.url).host}. Is it installed and running?`
  await expect(modelAt(ollama.url).ask()).rejects.toMatchObject({ kind: "unreachable", message: reason })
})

test("an error within a reply is reported, and a reply without an end counts as interrupted", async () => {
  const broken = await startWith(() => [line.text("He"), { error: "the model runner has crashed" }])
  await expect(modelAt(broken.url).ask()).rejects.toThrow("the model runner has crashed")
  const cut = await startWith(() => [line.text("He")])
  await expect(modelAt(cut.url).ask()).rejects.toMatchObject({ kind: "cut" })
})

test("another server that was entered as Ollama gets requests in OpenAI's format", async () => {
  const paths: string[] = []
  const other = await startHttpService(({ path }) => {
    paths.push(path)
    if (path !== "/v1/chat/completions") return { error: `Unexpected endpoint or method. (GET ${path})` }
    const event = { choices: [{ index: 0, delta: { content: "Hello" }, finish_reason: "stop" }] }
    return new Response(`data: ${JSON.stringify(event)}\n\n`, {
      headers: { "content-type": "text/event-stream" },
    })
  })
  open.push(other)
  expect((await modelAt(`${other.url}/v1`).ask())[0]).toEqual({ type: "text", delta: "Hello" })
  expect(paths).toEqual(["/api/ps", "/v1/chat/completions"])
})

test("a long task in a small context window keeps its question in every request", async () => {
  const lost: Message[][] = []
  const { url } = await startWith(
    seen => {
      const all = JSON.stringify(seen)
      if (!all.includes("quinces")) lost.push(seen)
      if (all.includes("You sum up a long"))
        return [line.text("The user asks for quinces. One was read."), line.end()]
      const read = seen.filter(({ role }) => role === "tool").length
      const isDone = read === 2 && all.includes("One was read")
      return isDone ? answers() : [line.call("read", { path: "long.txt" }), line.end()]
    },
    { isOld: true, maxContext: 8192 },
  )
  const gateway = await start({
    config: {
      models: { providers: { ollama: { baseUrl: url, models: [] } } },
      agents: { defaults: { model: "ollama/qwen3:8b" } },
    },
  })
  writeFileSync(gateway.path("workspace", "long.txt"), "A line about pears.\n".repeat(400))
  await send(gateway, "Read them all: which speak of quinces?", chatKey)
  expect(lost).toEqual([])
  expect(messages(gateway).at(-1)).toMatchObject({ stopReason: "stop", content: [{ text: "Hello" }] })
  // The note about the small context window appears only once.
  expect(messages(gateway).filter(({ littleRoom }) => littleRoom)).toHaveLength(1)
})
