import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { afterEach, describe, expect, test, vi } from "vitest"
import { endpoints } from "../testing/endpoints.ts"
import { startGateway, type TestGateway } from "../testing/gateway.ts"
import { completion, type Scripted, startProvider } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

const chat = "agent:main:session-1"
const running: { remove?: () => Promise<void>; close?: () => void }[] = []

afterEach(async () => {
  for (const one of running.splice(0)) await (one.remove?.() ?? one.close?.())
})

async function start(options: Parameters<typeof startGateway>[0] = {}) {
  const gateway = await startGateway(options)
  running.push(gateway)
  return gateway
}

/** A gateway whose model is the scripted provider. */
async function startWithProvider(script: Scripted[], entry: object = {}, defaults: object = {}) {
  const provider = await startProvider(...script)
  running.push(provider)
  const configWith = (more: object) => ({
    models: {
      providers: {
        acme: {
          baseUrl: `${provider.url}/v1`,
          api: "openai-completions",
          apiKey: "key-1",
          models: [],
          ...entry,
          ...more,
        },
      },
    },
    agents: { defaults: { model: "acme/large", ...defaults } },
  })
  return { provider, configWith, gateway: await start({ config: configWith({}) }) }
}

let count = 0

/** Sends as the chat page does and waits for the end. */
async function send(gateway: TestGateway, text: string, sessionKey = chat) {
  const id = `message-${++count}`
  await gateway.call("chat.send", { sessionKey, message: text, idempotencyKey: id, deliver: false })
  await ended(gateway, id)
  return id
}

const ended = (gateway: TestGateway, runId: string) =>
  gateway.event(
    "chat.admission",
    told => told.runId === runId && /completed|failed|cancelled/.test(told.state),
  )

/** Sends as the ACP page does: the user can be asked. */
async function prompt(gateway: TestGateway, text: string, messageId = `message-${++count}`) {
  await gateway.call("acp.create", { sessionKey: chat, cwd: gateway.home })
  return gateway.call("acp.prompt", { sessionKey: chat, messageId, prompt: [{ type: "text", text }] })
}

const messages = (gateway: TestGateway) =>
  gateway
    .transcript(chat)
    .map(record => record.message)
    .filter(Boolean)
const lastText = (gateway: TestGateway) => messages(gateway).at(-1).content.at(-1)?.text
const results = (gateway: TestGateway) => messages(gateway).filter(one => one.role === "toolResult")
const chatEvents = (gateway: TestGateway) =>
  gateway.events.filter(one => one.event === "chat").map(one => one.payload)

describe("without a model", () => {
  test("the offline agent says what it is, and reads and writes files", async () => {
    const gateway = await start()
    await send(gateway, "Hello")
    expect(lastText(gateway)).toContain("built-in offline agent")
    expect(lastText(gateway)).toContain(gateway.path("brantlix.json"))

    await send(gateway, "write notes/a.txt\none\ntwo")
    expect(readFileSync(gateway.path("workspace", "notes", "a.txt"), "utf8")).toBe("one\ntwo")
    await send(gateway, "Write a poem about cats")
    expect(lastText(gateway)).toContain("no language model")
    await send(gateway, "list notes")
    expect(lastText(gateway)).toContain("a.txt")
    const written = messages(gateway)
      .flatMap(one => one.content)
      .find(block => block.name === "write")
    expect(written.arguments).toEqual({ path: "notes/a.txt", content: "one\ntwo" })
  })
})

describe("with a provider", () => {
  const { text, end, call } = completion

  test("a reply streams, uses tools, and is whole in the transcript", async () => {
    const { gateway, provider } = await startWithProvider([
      {
        events: [
          call(0, { id: "a", name: "list", arguments: "{}" }),
          call(1, { id: "b", name: "read", arguments: "{x" }),
          end("tool_calls"),
        ],
      },
      { events: [...text("All ", "is ", "well"), end()], pauseMs: 100 },
    ])
    const id = await send(gateway, "Look")
    const deltas = chatEvents(gateway)
      .filter(one => one.state === "delta")
      .map(one => one.message.content[0].text)
    // How many pieces go out together depends on the machine.
    expect(["All ", "All is "]).toContain(deltas[0])
    expect(messages(gateway).map(one => one.role)).toEqual([
      "user",
      "assistant",
      "toolResult",
      "toolResult",
      "assistant",
    ])
    expect(messages(gateway)[0].id).toBe(id)
    expect(results(gateway)[1].content[0].text).toContain("invalid arguments")
    expect(provider.requests[1]!.body.messages.map((one: Sent) => one.role)).toEqual([
      "system",
      "user",
      "assistant",
      "tool",
      "tool",
    ])
    expect(messages(gateway).at(-1).usage.totalTokens).toBe(15)
  })

  test("each call keeps its own result, also where the provider counts anew in each reply", async () => {
    const read = (path: string) =>
      call(0, { id: "0", name: "read", arguments: `{"path":"${path}","limit":null}` })
    const { gateway, provider } = await startWithProvider([
      { events: [read("a.txt"), end("tool_calls")] },
      { events: [read("b.txt"), end("tool_calls")] },
      { events: [call(0, { id: "0", name: "write", arguments: '{"path":"c.txt","cont' }), end("length")] },
      { events: [...text("Done"), end()] },
    ])
    for (const name of ["a", "b"]) writeFileSync(gateway.path("workspace", `${name}.txt`), `text of ${name}`)
    await send(gateway, "Look")
    const told = provider.requests.at(-1)!.body.messages.filter((one: Sent) => one.role === "tool")
    expect(told.map((one: Sent) => one.content)).toEqual([
      "text of a",
      "text of b",
      expect.stringContaining("output limit"),
    ])
    expect(new Set(told.map((one: Sent) => one.tool_call_id)).size).toBe(3)
  })

  test.each(endpoints)("an endpoint of the kind $api calls tools and answers", async endpoint => {
    const { api, call, reply, path, comesBack } = endpoint
    const { gateway, provider } = await startWithProvider([{ events: call }, { events: reply }], { api })
    writeFileSync(gateway.path("workspace", "seen.txt"), "")
    await send(gateway, "Look")
    expect(lastText(gateway)).toBe("All is well")
    expect(messages(gateway).at(-1).usage.totalTokens).toBe(15)
    expect(provider.requests.map(({ url }) => url)).toEqual([path, path])
    for (const text of comesBack) expect(JSON.stringify(provider.requests[1]!.body)).toContain(text)
  })

  test("a refused key is told, and once it is right the chat goes on without a restart", async () => {
    const { gateway, provider, configWith } = await startWithProvider([{ status: 401, message: "bad key-1" }])
    await send(gateway, "Hi")
    const failed = chatEvents(gateway).find(one => one.state === "error")
    expect(failed.errorMessage).toBe("acme refused the API key (401): bad …")
    provider.play({ events: [...text("Now it works"), end()] })
    gateway.configure(configWith({ apiKey: "key-two" }))
    await send(gateway, "Again")
    const { headers, body } = provider.requests.at(-1)!
    expect(headers.authorization).toBe("Bearer key-two")
    // Some models refuse two messages in a row from one side.
    expect(body.messages.slice(1)).toEqual([{ role: "user", content: "Hi\n\nAgain" }])
    expect(lastText(gateway)).toBe("Now it works")
  })

  test.each<[string, Scripted[], object, number]>([
    [
      "a busy provider is asked again",
      [{ status: 429, message: "exceeds 9 tokens per minute", headers: { "retry-after": "0" } }],
      {},
      2,
    ],
    ["a provider that hangs up at once is asked again", [{ events: [], end: "cut" }], {}, 2],
    [
      "a model without tools can still talk",
      [{ status: 400, message: "gemma does not support tools" }],
      {},
      2,
    ],
    [
      "another failure goes to the next model",
      [{ status: 400, message: "no" }],
      { model: { primary: "acme/large", fallbacks: ["acme/small"] } },
      2,
    ],
    [
      "a full context is summed up first",
      [
        { status: 400, message: "maximum context length is 10 tokens" },
        { events: [...text("They said hi"), end()] },
      ],
      {},
      3,
    ],
  ])("%s", async (_name, failures, defaults, requests) => {
    const answer = { events: [...text("Here I am"), end()] }
    const { gateway, provider } = await startWithProvider([...failures, answer], {}, defaults)
    await send(gateway, "Hi")
    expect(lastText(gateway)).toBe("Here I am")
    expect(provider.requests).toHaveLength(requests)
  })

  test("what was shown before a failure is kept, and a prompt sent again goes on from there", async () => {
    const { gateway, provider } = await startWithProvider(
      [{ events: text("Half a ", "reply"), end: "hang" }],
      { request: { timeoutSeconds: 0.5 } },
    )
    await expect(prompt(gateway, "Hi", "m-1")).rejects.toThrow("Model provider request timed out")
    expect(messages(gateway).at(-1)).toMatchObject({
      stopReason: "error",
      content: [{ text: "Half a reply" }],
    })
    provider.play({ events: [...text(" and the rest"), end()] })
    await prompt(gateway, "Hi", "m-1")
    expect(messages(gateway).map(one => one.role)).toEqual(["user", "assistant", "assistant"])
  })

  test("pictures of a prompt and of the read tool reach a model that takes them, and no transcript", async () => {
    const models = [{ id: "large", input: ["text", "image"] }]
    const { gateway, provider } = await startWithProvider(
      [
        { events: [call(0, { id: "a", name: "read", arguments: '{"path":"b.png"}' }), end("tool_calls")] },
        { events: [end()] },
      ],
      { models },
    )
    const picture = Buffer.from("a picture").toString("base64")
    writeFileSync(gateway.path("workspace", "b.png"), "another")
    const attachments = [{ content: picture, mimeType: "image/png", fileName: "a.png" }]
    const request = { sessionKey: chat, message: "See", idempotencyKey: "pictures", attachments }
    await gateway.call("chat.send", request)
    await ended(gateway, "pictures")
    const sent = JSON.stringify(provider.requests[1]!.body)
    expect(sent).toContain(picture)
    expect(sent).toContain(Buffer.from("another").toString("base64"))
    expect(JSON.stringify(gateway.transcript(chat))).not.toContain(picture)
  })

  test("what a provider answers instead of a reply is told in words that help", async () => {
    const { gateway, provider } = await startWithProvider([])
    const plain = (status: number, message: string, type: string) => ({
      status,
      message,
      headers: { "content-type": type },
    })
    const cases: [Scripted, string][] = [
      [plain(200, "<html>", "text/html"), "acme did not answer as a model. Is its baseUrl right?"],
      [plain(400, "no tools here", "text/plain"), "acme answered 400: no tools here"],
      [{ events: [end()] }, "acme gave an empty reply"],
      [{ events: [...text("Half"), end("content_filter")] }, "acme held back the rest of its reply"],
    ]
    for (const [answer, words] of cases) {
      provider.play(answer)
      await send(gateway, "Hi")
      expect(messages(gateway).at(-1).errorMessage).toContain(words)
    }
  })

  test("a fault outside of every catch ends its run, and the program goes on", async () => {
    const stray = `(_, { signal }) => {
      Promise.reject(new Error("stray"))
      return new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)))
    }`
    const preload = `data:text/javascript,${encodeURIComponent(`globalThis.fetch = ${stray}`)}`
    const config = { models: { providers: { acme: { baseUrl: "http://127.0.0.1:9" } } } }
    const gateway = await start({
      config: { ...config, agents: { defaults: { model: "acme/m" } } },
      env: { NODE_OPTIONS: `--import=${preload}` },
    })
    await send(gateway, "Hi")
    const failed = chatEvents(gateway).at(-1)
    expect(failed).toMatchObject({ state: "error", errorMessage: "stray" })
    expect(failed.message.id).toBe(messages(gateway).at(-1).id)
    await expect(gateway.call("health")).resolves.toMatchObject({ activeRuns: 0 })
  })

  test("a provider that is not set up is named", async () => {
    const gateway = await start({ config: { agents: { defaults: { model: "nowhere/m" } } } })
    await send(gateway, "Hi")
    expect(messages(gateway).at(-1).errorMessage).toContain('"nowhere"')
  })
})

describe("permissions", () => {
  const run = (command: string) => ({ tool: { name: "exec", input: { command } } })
  const updates = (gateway: TestGateway) =>
    gateway.events.filter(one => one.event === "acp.update").map(one => one.payload.update)

  async function answerNext(gateway: TestGateway, optionId: string, before = 0) {
    const question = await gateway.until(
      () => gateway.events.filter(one => one.event === "acp.question")[before],
    )
    await gateway.call("acp.answer", { questionId: question.payload.questionId, optionId })
  }

  test("a rejected command does not run; one allowed for the chat is asked for once", async () => {
    const gateway = await start({ turns: [[run("touch one")], [run("touch two"), run("touch three")]] })
    const first = prompt(gateway, "Go")
    await answerNext(gateway, "reject")
    await first
    expect(existsSync(join(gateway.home, "one"))).toBe(false)
    expect(results(gateway)[0]).toMatchObject({ isError: true, details: { status: "failed" } })

    const second = prompt(gateway, "Go on")
    await answerNext(gateway, "always", 1)
    await second
    expect(existsSync(join(gateway.home, "three"))).toBe(true)
    expect(updates(gateway).at(-1)).toMatchObject({ status: "completed", title: "exec: touch three" })
  })

  test("an open question is asked again when the application comes back", async () => {
    const gateway = await start({ turns: [[run("touch one")]] })
    const answer = prompt(gateway, "Go", "asked")
    await gateway.event("acp.question")
    const recover = { sessionKey: chat, runId: "asked", reason: "finalization_stalled" }
    expect(await gateway.call("chat.recover", recover)).toEqual({ accepted: true, state: "recovering" })
    await answerNext(gateway, "allow", 1)
    expect(await answer).toEqual({ stopReason: "end_turn" })
    expect(existsSync(join(gateway.home, "one"))).toBe(true)
  })

  test("outside the folder a file is written only with the user's word, and never where nobody is asked", async () => {
    const steps = [{ tool: { name: "write", input: { path: "~/../gateway-outside.txt", content: "x" } } }]
    const gateway = await start({ turns: [steps] })
    const asked = prompt(gateway, "Go")
    await answerNext(gateway, "reject")
    await asked
    await send(gateway, "Go")
    expect(existsSync(join(gateway.home, "..", "gateway-outside.txt"))).toBe(false)
    expect(results(gateway)[1].content[0].text).toContain("Not allowed")
  })

  test.each([
    [{ security: "full", ask: "off" }, true],
    [{ security: "full", ask: "always" }, false],
    [undefined, false],
  ])("where nobody is asked, commands follow the settings: %o", async (exec, runs) => {
    const gateway = await start({ config: { tools: { exec } }, turns: [[run("touch ran")]] })
    await send(gateway, "Go")
    expect(existsSync(gateway.path("workspace", "ran"))).toBe(runs)
  })
})

describe("runs", () => {
  const sleeping = (file: string) => ({
    tool: { name: "exec", input: { command: `echo $$ > ${file}; sleep 300` } },
  })
  const isAlive = (pid: number) => {
    try {
      return process.kill(pid, 0)
    } catch {
      return false
    }
  }
  const exec = { tools: { exec: { security: "full", ask: "off" } } }

  test("stopping ends the command and keeps the text", async () => {
    const gateway = await start({ config: exec, turns: [[{ text: "I wait" }, sleeping("pid")]] })
    const id = "stopped"
    await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: id })
    const file = gateway.path("workspace", "pid")
    const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
    await gateway.call("chat.abort", { sessionKey: chat, runId: id })
    await ended(gateway, id)
    expect(isAlive(pid)).toBe(false)
    expect(messages(gateway)[1].content[0].text).toBe("I wait")
    expect(chatEvents(gateway).at(-1).state).toBe("aborted")
    await expect(gateway.call("chat.abort", { sessionKey: chat, runId: id })).rejects.toThrow("No run")
  })

  test("with one place a second chat waits, and the same key never starts a second run", async () => {
    const config = { agents: { defaults: { maxConcurrent: 1 } } }
    const gateway = await start({
      config,
      turns: [[{ waitMs: 300 }, { text: "First" }], [{ text: "Second" }]],
    })
    const first = send(gateway, "One")
    const request = { sessionKey: "agent:main:session-2", message: "Two", idempotencyKey: "same" }
    await gateway.call("chat.send", request)
    await gateway.event(
      "chat.admission",
      told => told.runId === "same" && told.reason === "queued_behind_active_work",
    )
    await first
    await ended(gateway, "same")
    expect((await gateway.call("chat.send", request)).admission.state).toBe("completed")
  })

  test("a killed program loses no finished step, and says what can be gone on with", async () => {
    const read = { tool: { name: "search", input: { pattern: "x" } } }
    const gateway = await start({ config: exec, turns: [[{ text: "Step" }, read, sleeping("pid")]] })
    await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: "cut" })
    const file = gateway.path("workspace", "pid")
    const pid = Number(await gateway.until(() => existsSync(file) && readFileSync(file, "utf8").trim()))
    await gateway.end("SIGKILL")
    await expect.poll(() => isAlive(pid), { timeout: 20_000 }).toBe(false)

    const again = await start({ home: gateway.home, turns: [[{ text: "Back again" }]] })
    expect(messages(again).map(one => one.role)).toEqual(["user", "assistant", "toolResult", "assistant"])
    const { admissions } = await again.call("chat.admissions", { sessionKey: chat })
    expect(admissions[0]).toMatchObject({ state: "failed", reason: "gateway_interrupted" })
    const unsafe = await again.call("chat.recover", {
      sessionKey: chat,
      runId: "cut",
      reason: "finalization_stalled",
    })
    expect(unsafe).toEqual({ accepted: false, state: "unsafe" })
    await send(again, "And now?")
    expect(lastText(again)).toBe("Back again")
  })

  test("neither a half reply nor a prompt that waits for it is lost with the program", async () => {
    const gateway = await start({ turns: [[{ text: "Half " }, { text: "a reply" }, { stall: true }]] })
    const request = { sessionKey: chat, message: "Second", idempotencyKey: "second" }
    gateway.call("chat.send", { ...request, message: "First", idempotencyKey: "first" })
    await gateway.event("agent", told => told.stream === "assistant")
    await gateway.call("chat.send", request)
    const shown = async (from: TestGateway) =>
      (await from.call("chat.history", { sessionKey: chat })).messages.map((one: Sent) => one.content[0].text)
    expect(await shown(gateway)).toEqual(["First", "Second"])
    const table = new DatabaseSync(gateway.path("state", "gateway.sqlite"))
    await gateway.until(() => table.prepare("SELECT * FROM drafts WHERE text = 'Half a reply'").get())
    table.close()
    await gateway.end("SIGKILL")

    const again = await start({ home: gateway.home, turns: [[{ text: "Here I am" }]] })
    expect(await shown(again)).toEqual(["First", "Half a reply", "Second"])
    await send(again, "Third")
    expect(await shown(again)).toEqual(["First", "Half a reply", "Second", "Third", "Here I am"])
  })

  test("a reply that reached the output limit is gone on with by a new run", async () => {
    const gateway = await start({
      turns: [[{ text: "Once upon" }, { stop: "length" }], [{ text: " a time" }]],
    })
    const id = await send(gateway, "Tell")
    await gateway.event("agent", told => told.runId === id && told.data.stopReason === "length")
    const recover = (runId: string) =>
      gateway.call("chat.recover", { sessionKey: chat, runId, reason: "length_truncated" })
    expect(await recover(id)).toEqual({ accepted: true, state: "recovering" })
    const next = await gateway.event("agent", told => told.resumedFromRunId === id)
    await ended(gateway, next.runId)
    expect(lastText(gateway)).toBe(" a time")
    expect((await recover("never")).state).toBe("not_found")
    expect((await recover(id)).state).toBe("already_terminal")
  })

  test("a chat that is deleted while it runs does not come back", async () => {
    const gateway = await start({ turns: [[{ text: "Begun" }, { waitMs: 60_000 }, { text: "Ghost" }]] })
    await gateway.call("chat.send", { sessionKey: chat, message: "Go", idempotencyKey: "gone" })
    await gateway.event("agent", told => told.stream === "assistant")
    writeFileSync(gateway.path("agents", "main", "sessions", "sessions.json"), "{}")
    await ended(gateway, "gone")
    expect((await gateway.call("sessions.list")).sessions).toEqual([])
  })
})
