/*
 * Sends messages through the real chat store to a simulated gateway, and checks what becomes of
 * each one when its reply arrives, fails, is stopped or is cut off. A test lets the gateway
 * answer, crash or refuse, then compares the shown texts, the texts kept on disk and the failure
 * of each message. The setup before each test opens a new session on a new simulated gateway.
 * Timers are faked, so a test has to advance the clock itself before delayed work runs.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { useSettingsStore } from "../../../core/stores/settings.ts"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { extractMessageText } from "../../message-text/display-text.ts"
import { settled, simulatedGateway } from "../../testing/simulated-gateway.ts"
import { useChatStore } from "../../use-chat-store.ts"
import { messageFailure } from "./message-failure.ts"
import { type OutboxMessage, useOutbox } from "./message-outbox.ts"
import { continueRun, retryMessage } from "./send-message.ts"

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use variables that are hoisted
 * too. Nothing here empties the map between tests, so a message left by one test is still in it
 * for the next.
 */
const disk = vi.hoisted(() => new Map<string, unknown>())
vi.mock("../../../core/persistent-storage.ts", () => ({
  readPersistent: async (key: string) => disk.get(key),
  // The clone keeps the state at the time of the write, so a later change to the same object can't
  // show up on disk.
  writePersistent: async (key: string, value: unknown) => void disk.set(key, structuredClone(value)),
}))

const host = fakeHost()
const chat = useChatStore.getState
let key: string
let gateway: ReturnType<typeof simulatedGateway>
let count = 0

const shown = () => chat().messages.map(extractMessageText)
const keptOnDisk = () => (disk.get("sent-messages") as OutboxMessage[]).map(({ typed }) => typed)
/** Returns, for each message, why it has a button to send it again, or undefined if it has none. */
const failures = () =>
  chat().messages.map(({ id = "" }) => messageFailure(chat(), useOutbox.getState().get(id)))

// Otherwise, the first message would import it, and fake timers don't wait for an import.
beforeAll(async () => void (await import("../../knowledge/index.ts")))
beforeEach(async () => {
  // Session keys depend on the time, so each test starts 1,000 seconds after the start of the one
  // before: 2,000,001,000,000, then 2,000,002,000,000. The tests themselves advance the clock by
  // 10 seconds at most.
  vi.useFakeTimers({ now: 2e12 + ++count * 1e6 })
  for (const method of ["warn", "error", "info"] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  useSettingsStore.setState({ chatRuntime: "legacy" })
  gateway = simulatedGateway(host)
  chat().newSession()
  key = chat().currentSessionKey
})
afterEach(() => vi.useRealTimers())

// The answers are functions because `key` and `gateway` are assigned only in `beforeEach`, after
// this table has been built.
test.each<[end: string, answer: () => Promise<unknown>]>([
  ["is answered", () => gateway.finish(key, "Hi")],
  ["is rejected by the provider", () => gateway.fail(key, "Incorrect API key")],
  ["is stopped", () => chat().abortRun()],
])("a message is stored until it %s", async (_end, answer) => {
  await chat().sendMessage("Hello")
  // Part of the reply comes first, which matters for the rejection: without it, the message keeps
  // a failure and can be retried, as the next test shows.
  await gateway.write(key, "H")
  await vi.advanceTimersByTimeAsync(5000)
  expect(keptOnDisk()).toEqual(["Hello"])
  await answer()
  await vi.advanceTimersByTimeAsync(5000)
  expect(keptOnDisk()).toEqual([])
  // `expect.anything()` matches all values except null and undefined, so this holds only if no
  // message has a failure.
  expect(failures()).not.toContainEqual(expect.anything())
})

test("a message rejected by the provider can be retried", async () => {
  await chat().sendMessage("Hello")
  await gateway.fail(key, "Incorrect API key")
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).toContainEqual(expect.any(String))
  await retryMessage(chat().messages[0]!.id!)
  await gateway.finish(key, "Hi")
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).not.toContainEqual(expect.anything())
  expect(keptOnDisk()).toEqual([])
})

test("each message that a gateway crash has interrupted can be retried", async () => {
  await chat().sendMessage("First")
  await chat().sendMessage("Second")
  await gateway.crash()
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).toEqual([expect.any(String), expect.any(String)])
  expect(keptOnDisk()).toEqual(["First", "Second"])
  await retryMessage(chat().messages[1]!.id!)
  await gateway.finish(key, "Hi")
  await vi.advanceTimersByTimeAsync(5000)
  // Filtering out the undefined entries makes the check independent of where the retried message
  // and its reply stand in the list.
  expect(failures().filter(Boolean)).toHaveLength(1)
  expect(keptOnDisk()).toEqual(["First"])
})

test("a message isn't offered for a retry after its reply was continued", async () => {
  await chat().sendMessage("Hello")
  // The id of a message is also that of its run, so it can name the run in the event below.
  const [{ id: runId = "" } = {}] = chat().messages
  await gateway.crash()
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).toEqual([expect.any(String)])
  // `continueRun` returns early unless the run has `canContinue` and belongs to the open chat.
  chat().handleRuntimeEvent({ type: "run.ended", runId, sessionKey: key, status: "error", canContinue: true })
  await continueRun(runId)
  await gateway.finish(key, "Hi")
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).not.toContainEqual(expect.anything())
})

test("a message is sent again if the gateway restarts before responding", async () => {
  const { "chat.send": take } = gateway.methods
  // This request never settles, so only a new connection can get `sendToGateway` out of waiting
  // for it.
  gateway.methods["chat.send"] = () => new Promise(() => {})
  const sent = chat().sendMessage("Hello")
  await settled()
  // The working handler has to be back before the status changes, since the new connection
  // triggers the second request at once.
  gateway.methods["chat.send"] = take!
  useGatewayStore.setState({ status: { state: "running", port: 1, connectedAt: Date.now() } })
  await settled()
  expect(await sent).toBe(true)
  await gateway.finish(key, "Hi")
  expect(shown()).toEqual(["Hello", "Hi"])
})

/**
 * Makes the gateway accept a message, and end before it has replied. `recovery` is its response when asked to resume
 * the run.
 */
function interrupt(recovery: object) {
  gateway.methods["chat.send"] = ({ idempotencyKey: id = "", message: text }) => {
    const question = { id, role: "user", content: [{ type: "text", text }], timestamp: Date.now() }
    gateway.transcripts.set(key, [question])
    const run = { idempotencyKey: id, runId: id, sessionKey: key, sequence: 1, acceptedAt: 1, updatedAt: 1 }
    // This reason makes `resumeIfInterrupted` call `chat.recover`. With any other, it returns the
    // response as it is.
    return { admission: { ...run, state: "failed", reason: "gateway_interrupted" } }
  }
  const recover = vi.fn(() => recovery)
  gateway.methods["chat.recover"] = recover
  return recover
}

test("the reply to an interrupted message comes in a new run and is shown below the message", async () => {
  const recover = interrupt({ accepted: true })
  await chat().sendMessage("Hello")
  const [{ id } = {}] = chat().messages
  expect(recover).toHaveBeenCalledWith(expect.objectContaining({ sessionKey: key, runId: id }))
  const run = { runId: "next", sessionKey: key }
  chat().handleRuntimeEvent({ type: "run.started", ...run, resumedFromRunId: id })
  expect(failures()).toEqual([undefined])
  const message = { id: "reply", role: "assistant", content: "Hi", stopReason: "stop" }
  chat().handleChatEvent({ state: "final", ...run, message })
  expect(shown()).toEqual(["Hello", "Hi"])
})

test("if the gateway can't resume a message, a retry sends it as a new one", async () => {
  const { "chat.send": take } = gateway.methods
  interrupt({ accepted: false, state: "unsafe" })
  await chat().sendMessage("Hello")
  expect(failures()).toEqual([expect.any(String)])
  gateway.methods["chat.send"] = take!
  await retryMessage(chat().messages[0]!.id!)
  await gateway.finish(key, "Hi")
  // The history already has the first "Hello", so the retry leaves it in place and adds a copy
  // with a new id.
  expect(shown()).toEqual(["Hello", "Hello", "Hi"])
  expect(failures()).toEqual([undefined, undefined, undefined])
})

test("a message that the gateway couldn't store shows why, and isn't duplicated by a retry", async () => {
  const { "chat.send": take } = gateway.methods
  gateway.methods["chat.send"] = ({ idempotencyKey: runId = "" }) => {
    // The event with the error comes before the response, whose admission has no reason and
    // therefore starts no recovery.
    chat().handleRuntimeEvent({
      type: "run.ended",
      runId,
      sessionKey: key,
      status: "error",
      error: "No room",
    })
    const run = { idempotencyKey: runId, runId, sessionKey: key, sequence: 1, acceptedAt: 1, updatedAt: 1 }
    return { admission: { ...run, state: "failed" } }
  }
  await chat().sendMessage("Hello")
  await vi.advanceTimersByTimeAsync(5000)
  expect(failures()).toEqual(["No room"])
  gateway.methods["chat.send"] = take!
  await retryMessage(chat().messages[0]!.id!)
  await gateway.finish(key, "Hi")
  // Unlike a stored message, this one gives up its old place when it is retried, so "Hello"
  // appears once.
  expect(shown()).toEqual(["Hello", "Hi"])
  expect(failures()).toEqual([undefined, undefined])
})

test("a retried message stays in its chat if another one is opened meanwhile", async () => {
  // The error is neither transient nor a sign of an unavailable gateway, so `sendToGateway` throws
  // it without another attempt.
  gateway.methods["chat.send"] = () => Promise.reject(new Error("Refused"))
  await chat().sendMessage("Hello")
  const { promise, resolve } = Promise.withResolvers<object>()
  // The pending promise holds the retry inside `chat.recover` until `resolve` is called, which
  // leaves time to open another chat.
  interrupt(promise)
  const sent = retryMessage(chat().messages[0]!.id!)
  // Two chats from the same millisecond would have the same key.
  await vi.advanceTimersByTimeAsync(1)
  chat().newSession()
  const take = vi.fn(() => ({}))
  gateway.methods["chat.send"] = take
  resolve({ accepted: false })
  await sent
  expect(take).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ sessionKey: key }))
  // `shown` reads the open chat, which is the new one, so the retried message must not appear
  // there.
  expect(shown()).toEqual([])
})
