import i18next from "i18next"
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { useGatewayStore } from "../core/stores/gateway.ts"
import { useSettingsStore } from "../core/stores/settings.ts"
import { fakeHost } from "../core/stores/testing/fake-host.ts"
import chatTexts from "../locales/en/chat.json" with { type: "json" }
import { resetChatStateForAccountSwitch } from "./account-switch.ts"
import { extractMessageText } from "./message-text/display-text.ts"
import { settled, simulatedGateway } from "./testing/simulated-gateway.ts"
import { removeFromOutbox, useOutbox } from "./turn/send/message-outbox.ts"
import { useChatStore } from "./use-chat-store.ts"

vi.mock("../core/persistent-storage.ts", () => ({
  readPersistent: async () => undefined,
  writePersistent: async () => {},
}))

const host = fakeHost()
const chat = useChatStore.getState
const key = "agent:main:main"
const other = "agent:main:other"
let gateway: ReturnType<typeof simulatedGateway>

/** Returns the shown texts, from top to bottom. */
function shown(): string[] {
  const { messages, streamingMessage } = chat()
  const streamed = streamingMessage ? [`… ${extractMessageText(streamingMessage)}`] : []
  return [
    ...messages.map(message => message._displayTextSnapshot ?? extractMessageText(message)),
    ...streamed,
  ]
}

/** Returns what the page showed while `work` ran, with one entry for each change. */
async function seenDuring(work: () => Promise<unknown>): Promise<string[]> {
  const seen: string[] = []
  const note = () => {
    const now = shown().join(" | ")
    if (now !== seen.at(-1)) seen.push(now)
  }
  const stop = useChatStore.subscribe(note)
  await work()
  stop()
  return seen
}

async function send(text: string) {
  await chat().sendMessage(text)
  await settled()
}

async function loadMore() {
  const load = chat().loadMoreHistory()
  await vi.advanceTimersByTimeAsync(10)
  await load
}

beforeAll(async () => {
  await i18next.init({ lng: "en", resources: { en: { chat: chatTexts } } })
  // Otherwise, the first message would import it, and fake timers don't wait for an import.
  await import("./knowledge/index.ts")
})
beforeEach(async () => {
  vi.useFakeTimers({ now: 2e12 })
  for (const method of ["warn", "error", "info"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  useSettingsStore.setState({ chatRuntime: "legacy" })
  useGatewayStore.setState(useGatewayStore.getInitialState())
  for (const id of useOutbox.getState().keys()) removeFromOutbox(id)
  resetChatStateForAccountSwitch()
  gateway = simulatedGateway(host)
  await chat().loadHistory()
})
afterEach(async () => {
  await vi.advanceTimersByTimeAsync(600_000)
  vi.useRealTimers()
})

test("a streamed reply is shown once, and the chat is idle after it", async () => {
  await send("Hello")
  expect(chat()).toMatchObject({ sending: true })
  await gateway.write(key, "Good")
  expect(shown()).toEqual(["Hello", "… Good"])
  await gateway.finish(key, "Good morning")
  expect(shown()).toEqual(["Hello", "Good morning"])
  expect(chat()).toMatchObject({ sending: false, activeRunId: null, pendingFinal: false })
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["Hello", "Good morning"])
})

test("messages sent during a reply wait below it and are answered in order", async () => {
  await send("First")
  await gateway.write(key, "One")
  await send("Second")
  await send("Third")
  await gateway.write(key, "One, two")
  expect(shown()).toEqual(["First", "Second", "Third", "… One, two"])
  expect(chat().activeRunId).toBe(chat().messages[0]!.id)

  expect(await seenDuring(() => gateway.finish(key, "One, two, three"))).toEqual([
    "First | One, two, three | Second | Third",
  ])
  expect(chat()).toMatchObject({ sending: true, activeRunId: chat().messages[2]!.id })
  const seen = await seenDuring(async () => {
    await gateway.finish(key, "Four")
    await vi.advanceTimersByTimeAsync(5000)
  })
  expect(seen).toEqual(["First | One, two, three | Second | Four | Third"])
  await gateway.finish(key, "Five")
  expect(chat().sending).toBe(false)
})

test.each(["Gateway stopped", "Gateway not connected"])(
  "after the error %s, a message is sent as soon as the gateway runs again",
  async error => {
    const accept = gateway.methods["chat.send"]!
    const refuse = vi.fn(() => new Error(error))
    gateway.methods["chat.send"] = refuse
    const sent = send("Hello")
    await vi.advanceTimersByTimeAsync(100)
    useGatewayStore.setState({ status: { state: "starting", port: 1 } })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(refuse).toHaveBeenCalledTimes(1)
    gateway.methods["chat.send"] = accept
    useGatewayStore.setState({ status: { state: "running", port: 1 } })
    await vi.advanceTimersByTimeAsync(1000)
    await sent
    await gateway.finish(key, "Here I am")
    expect(shown()).toEqual(["Hello", "Here I am"])
    expect(chat()).toMatchObject({ sending: false, error: null })
  },
)

test("the response timeout of a queued message begins when its turn comes", async () => {
  await send("First")
  await gateway.write(key, "One")
  await send("Second")
  await vi.advanceTimersByTimeAsync(200_000)
  await gateway.finish(key, "One, two")
  await vi.advanceTimersByTimeAsync(60_000)
  expect(chat()).toMatchObject({ sending: true, runError: null })
  await vi.advanceTimersByTimeAsync(300_000)
  expect(chat().runError).toContain("noResponse")
})

test("messages are answered in order, even if sending the first one takes longer", async () => {
  host.responses["chat.sendWithMedia"] = async ({ idempotencyKey }: { idempotencyKey: string }) => {
    await new Promise(resolve => setTimeout(resolve, 5000))
    return { success: true, result: { admission: gateway.accept(key, idempotencyKey, "Look") } }
  }
  const file = { id: "f", fileName: "a.txt", mimeType: "text/plain", fileSize: 3, stagedPath: "/a.txt" }
  const sent = [chat().sendMessage("Look", [{ ...file, preview: null }]), chat().sendMessage("And then?")]
  await vi.advanceTimersByTimeAsync(6000)
  await Promise.all(sent)
  await gateway.finish(key, "I see")
  expect(shown()).toEqual(["Look", "I see", "And then?"])
})

test("a failed model's partial reply stays when another model continues", async () => {
  await send("Tell me")
  await gateway.write(key, "Once upon")
  gateway.changeModel(key)
  await gateway.write(key, "a time")
  expect(shown()).toEqual(["Tell me", "Once upon", "… a time"])
  await gateway.finish(key, "a time there was")
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["Tell me", "Once upon", "a time there was"])
})

test("an event of a run without a chat doesn't start a reply in the open one", () => {
  chat().handleRuntimeEvent({ type: "run.started", runId: "x" })
  expect(chat()).toMatchObject({ sending: false, runtimeRuns: { x: { status: "running" } } })
})

test("reloading the history never duplicates or reorders messages", async () => {
  const texts: string[] = []
  for (let turn = 1; turn <= 10; turn++) {
    const [question, reply] = [`question ${turn}`, `reply ${turn}`]
    if (turn % 3 === 0) {
      // This question comes from a messenger, so only the history has it.
      gateway.accept(key, `foreign-${turn}`, question, "channel")
      await settled()
    } else await send(question)
    if (turn % 2) await gateway.write(key, reply.slice(0, 4))
    texts.push(question, reply)
    expect(await seenDuring(() => gateway.finish(key, reply))).toEqual([texts.join(" | ")])
    for (let reload = 0; reload < 3; reload++) {
      await chat().loadHistory()
      await vi.advanceTimersByTimeAsync(1000)
      expect(shown()).toEqual(texts)
    }
  }
  const names = chat().messages.map(({ _renderKey }) => _renderKey)
  expect(new Set(names).size).toBe(20)
})

test("replies in two chats continue without showing each other's text", async () => {
  await send("In the first")
  await gateway.write(key, "first a")
  chat().switchSession(other)
  await settled()
  await send("In the second")
  await gateway.write(other, "second a")
  await gateway.write(key, "first a b")
  expect(shown()).toEqual(["In the second", "… second a"])

  chat().switchSession(key)
  await settled()
  expect(chat().sending).toBe(true)
  await gateway.write(key, "first a b c")
  await gateway.finish(other, "second done")
  expect(shown()).toEqual(["In the first", "… first a b c"])
  chat().switchSession(other)
  await vi.advanceTimersByTimeAsync(2000)
  expect(shown()).toEqual(["In the second", "second done"])
  expect(chat().sending).toBe(false)
})

test("after a gateway crash the partial reply is shown once, and the chat is idle", async () => {
  await send("First")
  await gateway.write(key, "A beginn")
  await send("Second")
  const seen = await seenDuring(gateway.crash)
  expect(seen.every(text => text.includes("A beginn"))).toBe(true)
  expect(shown()).toEqual(["First", "A beginn", "Second"])
  expect(chat()).toMatchObject({ sending: false, activeRunId: null })
  const reasons = Object.values(chat().admissions).map(({ state, reason }) => [state, reason])
  expect(reasons).toEqual(Array(2).fill(["failed", "gateway_interrupted"]))

  await send("Third")
  await gateway.finish(key, "Here again")
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["First", "A beginn", "Second", "Third", "Here again"])
  expect(chat().sending).toBe(false)
})

test("only the latest runs are stored, and all that haven't ended", async () => {
  const runs = (count: number) => Array.from({ length: count }, (_, index) => `run ${index}`)
  await send("Long")
  await gateway.write(key, "A beginn")
  const { activeRunId } = chat()
  for (const run of runs(30)) {
    gateway.accept(other, run, "Task")
    await gateway.finish(other, "Done")
  }
  const remembered = [chat().runtimeRuns, chat().admissions].map(Object.keys)
  for (const ids of remembered) {
    expect(ids).toEqual(expect.arrayContaining([activeRunId, "run 29"]))
    expect(ids.length).toBeLessThan(15)
  }

  for (const waiting of runs(15)) await send(waiting)
  expect(Object.values(chat().admissions).filter(({ sessionKey }) => sessionKey === key)).toHaveLength(16)
  await gateway.crash()
  expect(chat()).toMatchObject({ sending: false, activeRunId: null })
})

test("a reply continues after a reconnection without repeating its text", async () => {
  await send("Tell me")
  await gateway.write(key, "Once")
  await gateway.reconnect()
  expect(chat().sending).toBe(true)
  await gateway.write(key, "Once upon")
  expect(shown()).toEqual(["Tell me", "… Once upon"])
  await gateway.finish(key, "Once upon a time")
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["Tell me", "Once upon a time"])
  expect(chat().sending).toBe(false)
})

test("a reply that continues after a reconnection is shown in full above the next message", async () => {
  await send("First")
  await gateway.write(key, "One")
  await send("Second")
  await gateway.reconnect()
  await gateway.finish(key, "One, two")
  await gateway.finish(key, "Three")
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["First", "One, two", "Second", "Three"])
})

test("a queued message stays when the history can only be read from disk", async () => {
  await send("First")
  await send("Second")
  await vi.advanceTimersByTimeAsync(5000)
  gateway.methods["chat.history"] = () => new Error("Gateway not connected")
  await vi.advanceTimersByTimeAsync(5000)
  expect(shown()).toEqual(["First", "Second"])
})

test("a partial reply stays when it is stopped", async () => {
  await send("Tell me")
  await gateway.write(key, "Once upon")
  const seen = await seenDuring(async () => {
    const load = chat().loadHistory()
    await chat().abortRun()
    await load
    await vi.advanceTimersByTimeAsync(5000)
  })
  expect(seen.at(-1)).toBe("Tell me | Once upon")
  expect(seen.every(text => text.includes("Once upon"))).toBe(true)
  expect(chat()).toMatchObject({ sending: false, activeRunId: null, error: null })
})

test("a stale history response doesn't remove new steps", async () => {
  await send("Look it up")
  const { "chat.history": read } = gateway.methods
  gateway.methods["chat.history"] = async params => {
    const answer = structuredClone(read!(params))
    await new Promise(resolve => setTimeout(resolve, 500))
    return answer
  }
  const load = chat().loadHistory()
  await settled()
  await gateway.write(key, "I read the file")
  await gateway.callTool(key, { id: "t", name: "read", input: {} }, "its text")
  const seen = await seenDuring(async () => {
    await vi.advanceTimersByTimeAsync(2000)
    await load
  })
  expect(seen).toEqual(["Look it up | I read the file"])
})

test("an update about an old message doesn't end a new turn", async () => {
  gateway.methods["chat.send"] = () => new Promise(() => {})
  chat().sendMessage("Hello").catch(console.error)
  await settled()
  const old = {
    idempotencyKey: "old",
    runId: "old",
    sessionKey: key,
    sequence: 0,
    acceptedAt: 1,
    updatedAt: 1,
  }
  chat().handleAdmission({ ...old, state: "failed", reason: "gateway_interrupted" })
  expect(chat().admissions.old?.state).toBe("failed")
  expect(chat().sending).toBe(true)
})

test("stopping a reply that has just ended reports no error", async () => {
  await send("Tell me")
  gateway.methods["chat.abort"] = () => new Error("No run x is going in this chat")
  await chat().abortRun()
  expect(chat().error).toBeNull()
})

test("a model's error is shown and ends the reply", async () => {
  await send("Hello")
  await gateway.fail(key, "Incorrect API key")
  await vi.advanceTimersByTimeAsync(5000)
  expect(chat()).toMatchObject({ sending: false, error: null, runError: "Incorrect API key" })
})

/** Gives the other chat a transcript with this many turns. */
function writeTranscript(turns: number) {
  const transcript = Array.from({ length: turns }, (_, turn) => [
    { id: `u${turn}`, role: "user", content: [{ type: "text", text: `q${turn}` }], timestamp: 1e12 + turn },
    {
      id: `a${turn}`,
      role: "assistant",
      content: [{ type: "text", text: `r${turn}` }],
      timestamp: 1e12 + turn,
    },
  ])
  gateway.transcripts.set(other, transcript.flat())
}

test.each<[what: string, answer: () => unknown]>([
  ["fails", () => new Error("Gateway not connected")],
  ["returns no messages", () => ({ messages: [] })],
])("the chat is read from disk if the gateway %s", async (_what, answer) => {
  writeTranscript(1)
  gateway.methods["chat.history"] = answer
  chat().switchSession(other)
  await settled()
  expect(shown()).toEqual(["q0", "r0"])
  expect(chat()).toMatchObject({ loading: false, error: null })
  // Now the transcript can't be read either. The shown messages must stay.
  host.responses["sessions.history"] = { success: false, error: "Transcript not found" }
  await vi.advanceTimersByTimeAsync(1000)
  await chat().loadHistory(true)
  expect(shown()).toEqual(["q0", "r0"])
})

test("the chat is read from disk while a slow gateway hasn't responded", async () => {
  writeTranscript(1)
  gateway.methods["chat.history"] = () => new Promise(() => {})
  chat().switchSession(other)
  await settled()
  expect(chat()).toMatchObject({ loading: true, messages: [] })
  await vi.advanceTimersByTimeAsync(1500)
  expect(shown()).toEqual(["q0", "r0"])
  expect(chat().loading).toBe(false)
})

test("earlier messages are added above, and stay when the chat is reloaded", async () => {
  writeTranscript(250)
  chat().switchSession(other)
  await settled()
  expect(chat().hasMoreHistory).toBe(true)
  const [first] = chat().messages
  const answer = host.responses["sessions.history"]
  host.responses["sessions.history"] = new Error("The disk is busy")
  await loadMore()
  expect(chat()).toMatchObject({ error: "The disk is busy", hasMoreHistory: true, loadingMoreHistory: false })

  host.responses["sessions.history"] = answer
  await loadMore()
  expect(chat().messages[200]).toBe(first)
  await vi.advanceTimersByTimeAsync(1000)
  await chat().loadHistory(true)
  expect(chat().messages[200]).toBe(first)
  await loadMore()
  expect(shown().slice(0, 2)).toEqual(["q0", "r0"])
  expect(chat()).toMatchObject({ hasMoreHistory: false, error: null })
})

test("a message whose response times out is sent once more, and its reply is still shown", async () => {
  const { "chat.send": take } = gateway.methods
  const requests: unknown[] = []
  gateway.methods["chat.send"] = params => {
    if (!requests.length) take!(params)
    requests.push(params)
    return new Error("RPC timeout: chat.send")
  }
  await send("Hello")
  expect(requests).toHaveLength(2)
  expect(requests[1]).toEqual(requests[0])
  expect(chat()).toMatchObject({ sending: true, error: null })
  await gateway.finish(key, "Here")
  expect(shown()).toEqual(["Hello", "Here"])
})

test("a message that can't be sent reports an error and doesn't end the reply above it", async () => {
  await send("First")
  gateway.methods["chat.send"] = () => new Error("No more room")
  await send("Second")
  expect(chat()).toMatchObject({ error: "No more room", sending: true })
  await gateway.finish(key, "One")
  await vi.advanceTimersByTimeAsync(5000)
  await send("Third")
  expect(chat()).toMatchObject({ error: "No more room", sending: false })
  expect(shown()).toEqual(["First", "One", "Second", "Third"])
})

test("the error of a message that couldn't be sent is shown once its chat is open again", async () => {
  let answer = (_: Error) => {}
  gateway.methods["chat.send"] = () => new Promise(resolve => (answer = resolve))
  await Promise.all([
    chat().sendMessage("Hello"),
    (async () => {
      await settled()
      chat().switchSession(other)
      answer(new Error("No more room"))
    })(),
  ])
  expect(chat().error).toBeNull()
  chat().switchSession(key)
  await vi.advanceTimersByTimeAsync(2000)
  expect(chat()).toMatchObject({ error: "No more room", sending: false })
  expect(shown()).toEqual(["Hello"])
})

test("a chat that is being deleted accepts no messages", async () => {
  let end = (_: object) => {}
  host.responses["sessions.delete"] = new Promise(resolve => {
    end = resolve
  })
  const deletion = chat().deleteSession(key)
  expect(await chat().sendMessage("Wait")).toBe(false)
  end({ success: true })
  await deletion
})

test("attachments are sent with their message and shown once", async () => {
  const file = { id: "f", fileName: "a.png", mimeType: "image/png", fileSize: 3, stagedPath: "/staged/a.png" }
  host.responses["media.thumbnails"] = {}
  host.responses["chat.sendWithMedia"] = (payload: { idempotencyKey: string; message: string }) => {
    const text = `${payload.message}\n[media attached: /staged/a.png (image/png) | /staged/a.png]`
    return { success: true, result: { admission: gateway.accept(key, payload.idempotencyKey, text) } }
  }
  await chat().sendMessage("", [{ ...file, preview: "data:," }])
  await gateway.finish(key, "A cat")
  expect(host.sent("chat.sendWithMedia").at(-1)).toMatchObject({
    message: "Process the attached file(s).",
    media: [{ filePath: "/staged/a.png" }],
  })
  expect(chat().messages[0]?._attachedFiles).toMatchObject([{ fileName: "a.png", preview: "data:," }])
})

test("a file written by a tool is attached to the reply, also after a reload", async () => {
  host.responses["media.thumbnails"] = {}
  await send("Write it")
  const call = { id: "t", name: "write", input: { path: "/work/notes.md" } }
  await gateway.callTool(key, call, "done")
  expect(chat()).toMatchObject({ sending: true, pendingFinal: true })
  await gateway.finish(key, "It is written")
  await chat().loadHistory()
  const names = chat().messages.map(({ _attachedFiles = [] }) =>
    _attachedFiles.map(({ fileName }) => fileName),
  )
  expect(names).toEqual([[], ["notes.md"], ["notes.md"]])
  expect(chat().sending).toBe(false)
})

test("runs of the ACP page are tracked, but their messages aren't stored here", async () => {
  useSettingsStore.setState({ chatRuntime: "acp" })
  gateway.accept(key, "from-acp", "Hello")
  await gateway.write(key, "Good")
  expect(chat()).toMatchObject({
    sending: true,
    activeRunId: "from-acp",
    messages: [],
    streamingMessage: null,
  })
  await gateway.finish(key, "Good morning")
  expect(chat()).toMatchObject({ sending: false, messages: [] })
  expect(chat().runtimeRuns["from-acp"]).toMatchObject({ status: "completed" })
})
