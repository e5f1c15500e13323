import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { afterEach, expect, test } from "vitest"
import { chatKey, ended, messages, send, start } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion, startProvider } from "../../testing/provider.ts"
import { startImages } from "../../testing/services/images.ts"
import { redCircle } from "../../testing/services/red-circle.ts"

const open: { close(): void }[] = []
afterEach(() => {
  for (const one of open.splice(0)) one.close()
})

async function openImages() {
  const images = await startImages()
  open.push(images)
  return images
}

const order = { tool: { name: "image_generate", input: { prompt: "A red circle, flat", size: "1024x1024" } } }
const onItsWay = [order, { text: "It is on its way" }]

/** Returns the event by which the page learns that an image is finished or has failed. */
const imageNotice = async (gateway: TestGateway) => {
  const event = await gateway.event("chat", ({ runId }) => runId.startsWith("image_generate:"))
  return { ...event, text: event.message.content[0].text as string }
}
const pathIn = (text: string) => /^MEDIA:(.+)$/m.exec(text)?.[1] ?? ""
const tasks = (gateway: TestGateway) =>
  readdirSync(gateway.path("state", "pictures"))
    .filter(name => name.endsWith(".json"))
    .map(name => gateway.path("state", "pictures", name))
const isFinished = (gateway: TestGateway) =>
  gateway.until(() => readFileSync(tasks(gateway)[0]!, "utf8").includes("outcome"), "the picture")

test("a chat continues while its image is generated, and gets it between two turns", async () => {
  const images = await openImages()
  images.respondWith("wait")
  const turns = [onItsWay, [{ stall: true }], [{ text: "Third" }]]
  const gateway = await start({ config: images.config, turns })
  await send(gateway, "Draw a red circle")
  const [, , result] = messages(gateway)
  const id = /^Background task started for image generation \(([\da-f-]{36})\)$/.exec(
    result.content[0].text,
  )?.[1]
  expect(id).toBeTruthy()

  const others = ["second", "third"]
  for (const key of others)
    await gateway.call("chat.send", { sessionKey: chatKey, message: key, idempotencyKey: key })
  images.respondWith("picture")
  await isFinished(gateway)
  expect(JSON.stringify(messages(gateway))).not.toContain("Inter-session")
  await gateway.call("chat.abort", { sessionKey: chatKey, runId: "second" })

  const { runId, sessionKey, state, text, message } = await imageNotice(gateway)
  expect({ runId, sessionKey, state }).toEqual({
    runId: `image_generate:${id}`,
    sessionKey: chatKey,
    state: "final",
  })
  expect(readFileSync(pathIn(text)).equals(redCircle)).toBe(true)
  await ended(gateway, "third")
  const [notice, delivery, third] = messages(gateway).slice(-4)
  expect(notice.content[0].text).toBe(
    `[Inter-session message] sourceSession=image_generate:${id} sourceTool=image_generate\nstatus: ok`,
  )
  expect(notice.provenance).toEqual({
    kind: "inter_session",
    sourceSessionKey: `image_generate:${id}`,
    sourceTool: "image_generate",
  })
  expect([delivery, third.id]).toEqual([message, "third"])
  expect(tasks(gateway)).toEqual([])
  expect(images.ordered).toEqual([
    {
      path: "/v1/images/generations",
      authorization: "Bearer image-key",
      body: { model: "gpt-image-2", prompt: "A red circle, flat", n: 1, size: "1024x1024" },
    },
  ])
})

test("an image changes neither the title nor the preview of its chat", async () => {
  const images = await openImages()
  const gateway = await start({ config: images.config, turns: [onItsWay] })
  await send(gateway, "Draw a red circle")
  await imageNotice(gateway)
  const { sessions } = await gateway.call("sessions.list")
  expect(sessions[0]).toMatchObject({
    derivedTitle: "Draw a red circle",
    lastMessagePreview: "It is on its way",
  })
})

type Row = [string, Parameters<Awaited<ReturnType<typeof startImages>>["respondWith"]>[0], object, RegExp]
test.each<Row>([
  ["a link to the image", "link", {}, /^Generated image is ready\.\nMEDIA:\/.+\/A-red-circle-flat-\w+\.png$/],
  [
    "an error that contains the API key",
    { status: 400, message: "image-key may not draw this" },
    {},
    /^The picture could not be made: The image service answered 400: … may not draw this$/,
  ],
  ["an error with status 200", { status: 200, message: "Quota used up" }, {}, /: Quota used up$/],
  [
    "nothing before the timeout",
    "wait",
    { timeoutMs: 200 },
    /: The image service sent no picture within 0\.2 seconds$/,
  ],
  [
    "an error, with a fallback model",
    { status: 500, message: "no" },
    { fallbacks: ["spare/small"] },
    /MEDIA:/,
  ],
])(
  "the chat gets an image or the reason when the service returns %s",
  async (_, behaviour, choice, expected) => {
    const [images, spare] = [await openImages(), await openImages()]
    images.respondWith(behaviour)
    const { models, agents } = images.config
    const { imageGenerationModel } = agents.defaults
    const config = {
      models: { providers: { ...models.providers, spare: { baseUrl: `${spare.url}/v1` } } },
      agents: { defaults: { imageGenerationModel: { ...imageGenerationModel, ...choice } } },
    }
    const gateway = await start({ config, turns: [onItsWay] })
    await send(gateway, "Draw")
    expect((await imageNotice(gateway)).text).toMatch(expected)
  },
)

test.each([
  ["being made", /^The picture could not be made: the program ended in the meantime\. Ask for it again\.$/],
  ["waiting for the end of the turn", /MEDIA:/],
])(
  "after a crash with an image %s, the chat is notified and the turn can be resumed",
  async (stage, expected) => {
    const images = await openImages()
    images.respondWith("wait")
    const call = completion.call(0, {
      id: "a",
      name: "image_generate",
      arguments: JSON.stringify(order.tool.input),
    })
    const provider = await startProvider(
      { events: [call, completion.end("tool_calls")] },
      { events: completion.text("On its way"), end: "hang" },
    )
    open.push(provider)
    const { models, agents } = images.config
    const acme = { baseUrl: `${provider.url}/v1`, api: "openai-completions" }
    const config = {
      models: { providers: { ...models.providers, acme } },
      agents: { defaults: { ...agents.defaults, model: "acme/large" } },
    }
    const first = await start({ config })
    await first.call("chat.send", { sessionKey: chatKey, message: "Draw", idempotencyKey: "draw" })
    await first.event("agent", ({ stream, data }) => stream === "assistant" && data.delta)
    if (stage !== "being made") {
      images.respondWith("picture")
      await isFinished(first)
    }
    await first.end("SIGKILL")

    provider.play({ events: [...completion.text(", as I said"), completion.end()] })
    const second = await start({ home: first.home })
    expect((await imageNotice(second)).text).toMatch(expected)
    await second.call("chat.recover", { sessionKey: chatKey, runId: "draw" })
    await second.event("chat.admission", ({ state }) => state === "completed")
    const sent = provider.requests.at(-1)?.body.messages.slice(-4)
    expect(sent.map((one: { role: string }) => one.role)).toEqual(["assistant", "tool", "assistant", "user"])
    expect(sent[2].content).toBe("On its way")
  },
)

test("an image that is finished late doesn't recreate its deleted chat", async () => {
  const images = await openImages()
  images.respondWith("wait")
  const gateway = await start({ config: images.config, turns: [onItsWay] })
  await send(gateway, "Draw")
  const index = gateway.path("agents", "main", "sessions", "sessions.json")
  writeFileSync(index, "{}")
  images.respondWith("picture")
  await gateway.until(() => !tasks(gateway).length, "the end of the task")
  expect(readFileSync(index, "utf8")).toBe("{}")
})

test("a task's run waits for its image and gets the path", async () => {
  const images = await openImages()
  const gateway = await start({ config: images.config, turns: [[order, { text: "Done" }]] })
  const job = await gateway.call("cron.add", {
    name: "Daily picture",
    schedule: { kind: "cron", expr: "0 9 * * *" },
    payload: { kind: "agentTurn", message: "Draw" },
  })
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  const { data } = await gateway.event("agent", one => one.stream === "tool" && one.data.phase === "result")
  const [, path = ""] = /^The picture is ready: (.+)$/.exec(data.result.content[0].text) ?? []
  expect(readFileSync(path).equals(redCircle)).toBe(true)
})
