import { readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { expect, test } from "vitest"
import {
  chatEvents,
  chatKey,
  ended,
  lastText,
  messages,
  prompt,
  results,
  send,
  start,
  startWithProvider,
} from "../testing/chat.ts"
import { endpoints } from "../testing/endpoints.ts"
import type { TestGateway } from "../testing/gateway.ts"
import { completion, type ReceivedRequest, type ScriptedResponse } from "../testing/provider.ts"
import { redCircle } from "../testing/services/red-circle.ts"
import type { Sent } from "../testing/socket.ts"

const { text, end, call } = completion

test("a streamed reply with tool calls is stored completely in the transcript", async () => {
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
  // How many chunks are sent in one batch depends on the machine.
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

test("tool results stay with their calls, even if the provider repeats call IDs", async () => {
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
  const toolResults = provider.requests.at(-1)!.body.messages.filter((one: Sent) => one.role === "tool")
  expect(toolResults.map((one: Sent) => one.content)).toEqual([
    "text of a",
    "text of b",
    expect.stringContaining("output limit"),
  ])
  expect(new Set(toolResults.map((one: Sent) => one.tool_call_id)).size).toBe(3)
})

test.each(endpoints)("tool calls and replies work with the API $api", async endpoint => {
  const { api, path, requiredInNext } = endpoint
  const script = [
    { says: [{ thought: "A look" }, { call: "list" }] },
    { says: [{ text: "All " }, { text: "is well" }] },
  ]
  const { gateway, provider } = await startWithProvider(script, { api })
  writeFileSync(gateway.path("workspace", "seen.txt"), "")
  await send(gateway, "Look")
  expect(lastText(gateway)).toBe("All is well")
  expect(messages(gateway).at(-1).usage.totalTokens).toBe(15)
  expect(provider.requests.map(({ url }) => url)).toEqual([`/v1${path}`, `/v1${path}`])
  for (const text of ["seen.txt", ...requiredInNext])
    expect(JSON.stringify(provider.requests[1]!.body)).toContain(text)
})

test("a rejected API key is reported, and a corrected one works without a restart", async () => {
  const { gateway, provider, configWith } = await startWithProvider([{ status: 401, message: "bad key-1" }])
  await send(gateway, "Hi")
  const failed = chatEvents(gateway).find(one => one.state === "error")
  expect(failed.errorMessage).toBe("acme refused the API key (401): bad …")
  provider.play({ events: [...text("Now it works"), end()] })
  gateway.configure(configWith({ apiKey: "key-two" }))
  await send(gateway, "Again")
  const { headers, body } = provider.requests.at(-1)!
  expect(headers.authorization).toBe("Bearer key-two")
  // Some models reject two consecutive messages with the same role.
  expect(body.messages.slice(1)).toEqual([{ role: "user", content: "Hi\n\nAgain" }])
  expect(lastText(gateway)).toBe("Now it works")
})

test.each<[string, ScriptedResponse[], object, number]>([
  [
    "a rate limit is retried",
    [{ status: 429, message: "exceeds 9 tokens per minute", headers: { "retry-after": "0" } }],
    {},
    2,
  ],
  ["a connection that closes immediately is retried", [{ events: [], end: "cut" }], {}, 2],
  [
    "an overload error within the reply is retried",
    [{ events: [{ error: { message: "Overloaded", type: "overloaded_error" } }] }],
    {},
    2,
  ],
  [
    "a request is repeated without tools if the model doesn't support them",
    [{ status: 400, message: "gemma does not support tools" }],
    {},
    2,
  ],
  [
    "another error switches to the fallback model",
    [{ status: 400, message: "no" }],
    { model: { primary: "acme/large", fallbacks: ["acme/small"] } },
    2,
  ],
  [
    "a full context window triggers compaction",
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

test("a turn that is compacted twice keeps the prompt and only the newest summary", async () => {
  const look = { events: [call(0, { id: "a", name: "list", arguments: "{}" }), end("tool_calls")] }
  const answers = ["First summary", "Second summary", "Done"].map(one => ({ events: [...text(one), end()] }))
  const { gateway, provider } = await startWithProvider([look, answers[0]!, look, ...answers.slice(1)], {
    models: [{ id: "large", contextWindow: 10 }],
  })
  await send(gateway, "Tidy up")
  expect(lastText(gateway)).toBe("Done")
  const { content } = provider.requests.at(-1)!.body.messages[1]
  expect(content).toMatch(/^Summary .*Second summary.*user: Tidy up$/s)
  expect(content).not.toContain("First summary")
})

test("an interrupted reply is continued after the text that was already shown", async () => {
  const { gateway, provider } = await startWithProvider([
    { events: text("Half ", "a "), pauseMs: 100, end: "cut" },
    { events: [...text("reply"), end()] },
  ])
  await send(gateway, "Hi")
  expect(messages(gateway).map(one => [one.stopReason, one.content[0].text])).toEqual([
    [undefined, "Hi"],
    ["aborted", "Half a "],
    ["stop", "reply"],
  ])
  const [, , half, goOn] = provider.requests[1]!.body.messages
  expect([half.content, goOn.content]).toEqual(["Half a ", expect.stringContaining("Go on exactly")])
})

test.each([
  ["error", 3],
  ["insufficient_system_resource", 3],
  ["LANGUAGE", 1],
])("a reply that ends with %s fails after %d requests", async (reason, requests) => {
  const { gateway, provider } = await startWithProvider([{ events: [...text("Half"), end(reason)] }])
  await send(gateway, "Hi")
  expect(provider.requests).toHaveLength(requests)
  expect(messages(gateway).at(-1)).toMatchObject({
    content: [{ text: "Half" }],
    errorMessage: `acme could not finish its reply (${reason})`,
  })
})

test("a run that waits for its provider shows the reason and frees its slot", async () => {
  const busy = { status: 429, message: "Slow down", headers: { "retry-after": "2" } }
  const answer = { events: [...text("Here I am"), end()] }
  const { gateway } = await startWithProvider([busy, answer], {}, { maxConcurrent: 1 })
  const first = send(gateway, "Hi")
  const { waitReason } = await gateway.event("chat.admission", payload => payload.waitReason)
  expect(waitReason).toBe("acme answered 429: Slow down")
  const another = "agent:main:session-2"
  await send(gateway, "Me too", another)
  expect(messages(gateway)).toHaveLength(1)
  expect(gateway.transcript(another).at(-1).message.content[0].text).toBe("Here I am")
  await first
  expect(gateway.events.findLast(({ event }) => event === "chat.admission")?.payload.waitReason).toBe(
    undefined,
  )
  expect(shownTools(gateway).map(({ phase, name }) => [phase, name])).toEqual([
    ["start", "wait"],
    ["result", "wait"],
  ])
  expect(lastText(gateway)).toBe("Here I am")
})

test("the chat shows which fallback model gets the prompt", async () => {
  const failures = [{ status: 400, message: "no" }, { events: [...text("Here I am"), end()] }]
  const model = { primary: "acme/large", fallbacks: ["acme/small"] }
  const { gateway } = await startWithProvider(failures, {}, { model })
  await send(gateway, "Hi")
  expect(shownTools(gateway)[0]).toMatchObject({
    phase: "start",
    name: "ask",
    args: { model: "small (acme)" },
  })
})

const shownTools = (gateway: TestGateway) =>
  gateway.events.flatMap(({ event, payload }) =>
    event === "agent" && payload.stream === "tool" ? [payload.data] : [],
  )

test("a model that repeats the same call is warned, and stopped after 30 times", async () => {
  const { gateway, provider } = await startWithProvider([
    { events: [call(0, { id: "a", name: "list", arguments: "{}" }), end("tool_calls")] },
  ])
  await send(gateway, "Look")
  const notes = provider.requests.map(({ body }) => body.messages.at(-1)).filter(one => one.role === "user")
  expect(notes[1].content).toContain("the same call 5 times")
  expect(provider.requests).toHaveLength(30)
  expect(messages(gateway).at(-1).errorMessage).toContain("the same call 30 times")
})

test("a partial reply is kept after a timeout, and continued when the prompt is retried", async () => {
  const { gateway, provider } = await startWithProvider([{ events: text("Half a ", "reply"), end: "hang" }], {
    request: { timeoutSeconds: 0.5 },
  })
  await expect(prompt(gateway, "Hi", "m-1")).rejects.toThrow("Model provider request timed out")
  expect(messages(gateway).at(-1)).toMatchObject({
    stopReason: "error",
    content: [{ text: "Half a reply" }],
  })
  provider.play({ events: [...text(" and the rest"), end()] })
  await prompt(gateway, "Hi", "m-1")
  expect(messages(gateway).map(one => one.role)).toEqual(["user", "assistant", "assistant"])
})

test("empty events of the provider count as a keep-alive", async () => {
  const events = [...Array(5).fill({ choices: [] }), ...text("Done"), end()]
  const { gateway } = await startWithProvider([{ events, pauseMs: 500 }], { request: { timeoutSeconds: 2 } })
  await prompt(gateway, "Hi", "m-1")
  expect(lastText(gateway)).toBe("Done")
})

test.each([
  [
    429,
    "Request too large for large on tokens per min (TPM): Limit 30000, Requested 100041. Reduce the output tokens.",
  ],
  [400, "max_tokens: 100000 > 8192, which is the maximum allowed number of output tokens for large"],
])("a rejected output limit is omitted from the retry: %d %s", async (status, message) => {
  const answer = ({ body }: ReceivedRequest): ScriptedResponse =>
    body.max_tokens ? { status, message } : { events: [...text("Done"), end()] }
  const { gateway } = await startWithProvider([answer], { maxTokens: 100_000 })
  await send(gateway, "Hi")
  expect(lastText(gateway)).toBe("Done")
})

test("images of a prompt and of the read tool reach an unknown model, but not the transcript", async () => {
  const { gateway, provider } = await startWithProvider([
    { says: [{ call: "read", input: { path: "b.png" } }] },
    { events: [end()] },
  ])
  const image = redCircle.toString("base64")
  const another = Buffer.concat([redCircle, Buffer.from("another")])
  writeFileSync(gateway.path("workspace", "b.png"), another)
  const large = Buffer.concat([redCircle, Buffer.from("too large for a message")])
  writeFileSync(gateway.path("c.png"), large)
  const attachments = [
    { content: image, mimeType: "image/png", fileName: "a.png" },
    { filePath: gateway.path("c.png"), mimeType: "image/png", fileName: "c.png" },
  ]
  const request = { sessionKey: chatKey, message: "See", idempotencyKey: "pictures", attachments }
  await gateway.call("chat.send", request)
  await ended(gateway, "pictures")
  const sent = JSON.stringify(provider.requests[1]!.body)
  expect(sent).toContain(image)
  expect(sent).toContain(large.toString("base64"))
  expect(sent).toContain(another.toString("base64"))
  // The model gets the path of each image, so that it can copy the file, and can tell the images apart.
  expect(sent).toMatch(
    /\/inbound\/(.+)\.png is \\"a\.png\\".*\[Picture \/[^"]*\1\.png\]"},{"type":"image_url"/,
  )
  expect(JSON.stringify(gateway.transcript(chatKey))).not.toContain(image)
})

test("an image that the provider rejects isn't sent again with the next prompt", async () => {
  const { gateway, provider } = await startWithProvider([{ status: 400, message: "image too large" }])
  const content = redCircle.toString("base64")
  const attachments = [{ content, mimeType: "image/png", fileName: "a.png" }]
  await gateway.call("chat.send", { sessionKey: chatKey, message: "See", idempotencyKey: "1", attachments })
  await ended(gateway, "1")
  await send(gateway, "Then without it")
  const [refused, next] = provider.requests.map(({ body }) => JSON.stringify(body))
  expect([refused!.includes(content), next!.includes(content)]).toEqual([true, false])
})

test.each([
  ["an image that is too large for a proxy fails with advice", 100_000, 0, [undefined, 1]],
  [
    "an image after a long chat triggers compaction if the request is too large",
    0,
    100_000,
    ["Here I am", 3],
  ],
])("%s", async (_name, bytes, letters, outcome) => {
  const tooLarge = { status: 413, message: "<html>", headers: { "content-type": "text/html" } }
  const answers = ["They said hi", "Here I am"].map(one => ({ events: [...text(one), end()] }))
  const { gateway, provider } = await startWithProvider([answers[0]!])
  await send(gateway, "x".repeat(letters))
  provider.requests.length = 0
  provider.play(tooLarge, ...answers)
  const content = Buffer.concat([redCircle, Buffer.alloc(bytes)]).toString("base64")
  const attachments = [{ content, mimeType: "image/png", fileName: "a.png" }]
  await gateway.call("chat.send", { sessionKey: chatKey, message: "See", idempotencyKey: "1", attachments })
  await ended(gateway, "1")
  const last = messages(gateway).at(-1)
  expect([last.content[0]?.text, provider.requests.length]).toEqual(outcome)
  if (bytes) expect(last.errorMessage).toContain("Send a smaller picture")
  else expect(JSON.stringify(provider.requests.at(-1)!.body)).toContain(content)
})

test("failures of a provider have helpful error messages", async () => {
  const { gateway, provider } = await startWithProvider([], { name: "Acme Cloud", apiKey: "ACME_API_KEY" })
  const plain = (status: number, message: string, type: string) => ({
    status,
    message,
    // The application's own proxy adds `x-upstream-base-url`.
    headers: { "content-type": type, "x-upstream-base-url": "https://me:pw@acme.example/v1" },
  })
  const cases: [ScriptedResponse, string][] = [
    [
      plain(200, "<html>", "text/html"),
      "Acme Cloud did not answer as a model. Is its baseUrl right? https://acme.example/v1",
    ],
    [plain(404, "<html>", "text/html"), "Is its baseUrl right?"],
    [plain(404, '{"detail":"Not Found"}', "application/json"), "Is its baseUrl right?"],
    [
      plain(200, '{"error":"Unexpected endpoint or method. (POST /chat/completions)"}', "application/json"),
      "Is its baseUrl right?",
    ],
    [plain(400, "no tools here", "text/plain"), "Acme Cloud answered 400: no tools here"],
    [
      { status: 404, message: "model: large" },
      "Acme Cloud answered 404: model: large. If the model is gone, choose another model for the agent on the page Agents",
    ],
    [
      { events: [{ error: { message: "No such luck" } }] },
      "Acme Cloud could not finish its reply: No such luck",
    ],
    [
      plain(
        200,
        '{"base_resp":{"status_code":1008,"status_msg":"insufficient balance"}}',
        "application/json",
      ),
      "Acme Cloud could not finish its reply: insufficient balance",
    ],
    [{ status: 401, message: "bad key" }, "The variable ACME_API_KEY is not set."],
    [
      plain(504, '{"code":"upstream_timeout","message":"late"}', "application/json"),
      "Model provider request timed out",
    ],
    [{ events: [end()] }, "Acme Cloud gave an empty reply"],
    [{ events: [...text("Half"), end("content_filter")] }, "Acme Cloud held back the rest of its reply"],
  ]
  for (const [answer, words] of cases) {
    provider.play(answer)
    await send(gateway, "Hi")
    expect(messages(gateway).at(-1).errorMessage).toContain(words)
  }
})

test.each([1, 600])(
  "a model on this machine is requested without the proxy (timeout %d s)",
  async silence => {
    const proxy = "http://127.0.0.1:9"
    const { gateway } = await startWithProvider(
      [{ events: [...text("Here I am"), end()] }],
      { request: { timeoutSeconds: silence } },
      {},
      { HTTP_PROXY: proxy, http_proxy: proxy, NO_PROXY: "example.org", no_proxy: "" },
    )
    await send(gateway, "Hi")
    expect(lastText(gateway)).toBe("Here I am")
  },
)

test("a queued prompt that was stopped is sent with a note about that", async () => {
  const { gateway, provider } = await startWithProvider(
    [{ events: text("One"), end: "hang" }],
    {},
    { maxConcurrent: 1 },
  )
  await gateway.call("chat.send", {
    sessionKey: "agent:main:session-2",
    message: "Hi",
    idempotencyKey: "busy",
  })
  await gateway.call("chat.send", { sessionKey: chatKey, message: "Delete it", idempotencyKey: "stopped" })
  await gateway.event("chat.admission", payload => payload.runId === "stopped" && payload.state === "queued")
  for (const sessionKey of [chatKey, "agent:main:session-2"]) await gateway.call("chat.abort", { sessionKey })
  await ended(gateway, "busy")
  provider.play({ events: [...text("Fine"), end()] })
  await send(gateway, "Keep it")
  expect(provider.requests.at(-1)!.body.messages.at(-1).content).toMatch(
    /^Delete it\n\n\[The user stopped this.*\]\n\nKeep it$/,
  )
})

test.runIf(process.platform === "linux")(
  "a reply that can't be saved on a full disk is shown with an error",
  async () => {
    const reply = { events: [...text("Shown"), end()], pauseMs: 1500 }
    const { gateway } = await startWithProvider([reply])
    await gateway.call("chat.send", { sessionKey: chatKey, message: "Hi", idempotencyKey: "full" })
    await gateway.event("agent", payload => payload.stream === "assistant")
    const index = JSON.parse(
      readFileSync(gateway.path("agents", "main", "sessions", "sessions.json"), "utf8"),
    )
    const transcript = gateway.path("agents", "main", "sessions", index[chatKey].sessionFile)
    rmSync(transcript)
    symlinkSync("/dev/full", transcript)
    await ended(gateway, "full")
    expect(chatEvents(gateway).at(-1)).toMatchObject({
      state: "error",
      errorMessage: expect.stringMatching(/^This reply could not be saved\. The disk is full: \//),
      message: { content: [{ text: "Shown" }] },
    })
  },
)

test("an unhandled rejection fails its run, and the gateway continues", async () => {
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

test("the error for a missing provider says where to choose another model", async () => {
  const agents = { defaults: { model: "nowhere/m" } }
  const gateway = await start({ config: { agents } })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toContain('"nowhere"')
  await gateway.call("sessions.patch", { key: chatKey, model: "gone/m" })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toContain("is gone: add one in Settings → AI Providers")
  gateway.configure({ agents, models: { providers: { acme: { baseUrl: "http://127.0.0.1:9" } } } })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toContain("choose another model in this chat")
  await gateway.call("sessions.patch", { key: chatKey, model: null })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toContain("choose another model for the agent")
  // If this provider were added again, it would have another id.
  await gateway.call("sessions.patch", { key: chatKey, model: "custom-1a2b3c4d/m" })
  await send(gateway, "Hi")
  expect(messages(gateway).at(-1).errorMessage).toBe(
    "The provider of this chat's model m is gone: choose another model in this chat",
  )
})
