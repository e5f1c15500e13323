import { afterEach, expect, test } from "vitest"
import { startAcp } from "../testing/acp-client.ts"
import { chatKey, start } from "../testing/chat.ts"
import { startImages } from "../testing/services/images.ts"

const open: { close(): void }[] = []
afterEach(() => {
  for (const one of open.splice(0)) one.close()
})

test.each([
  ["result", "picture" as const, ["Generated image is ready.", [expect.stringMatching(/^\/.+\.png$/)]]],
  [
    "failure",
    { status: 400, message: "No quota" },
    ["The picture could not be made: The image service answered 400: No quota", []],
  ],
])(
  "a late %s of image_generate is replayed as an update of its tool call",
  async (_, behaviour, expected) => {
    const images = await startImages()
    open.push(images)
    images.respondWith("wait")
    const order = { tool: { name: "image_generate", input: { prompt: "A lake" } } }
    const turns = [[order, { text: "It is on its way" }], [{ text: "Two" }]]
    const gateway = await start({ config: images.config, turns })
    const acp = await startAcp(gateway.home)
    await acp.create(chatKey, gateway.home)
    await acp.prompt(chatKey, "Draw", "m1")
    await acp.prompt(chatKey, "Next", "m2")
    images.respondWith(behaviour)
    await gateway.event("chat", ({ runId }) => runId.startsWith("image_generate:"))

    acp.updates.length = 0
    await acp.load(chatKey, gateway.home)
    const [question, call, ended, reply, ...later] = acp.updates
    const { toolCallId } = call as { toolCallId: string }
    expect([question, ended, reply]).toMatchObject([
      { content: { text: "Draw" } },
      { toolCallId, status: "completed" },
      { content: { text: "It is on its way" } },
    ])
    const [text, mediaUrls] = expected
    expect(later).toMatchObject([
      { sessionUpdate: "user_message_chunk", content: { text: "Next" } },
      { sessionUpdate: "agent_message_chunk", content: { text: "Two" } },
      {
        sessionUpdate: "tool_call_update",
        toolCallId,
        rawOutput: { sourceReplySink: "internal-ui", status: "ok", sourceReply: { text, mediaUrls } },
      },
    ])
  },
)
