import { expect, onTestFinished, test, vi } from "vitest"
import { batchText } from "../protocol/batch-text.ts"
import type { RunEvent, RunOrigin } from "../protocol/run-events.ts"
import { broadcastChatEvents, pauseForChat } from "./chat-events.ts"
import { type Connection, connections } from "./connection.ts"

function listen(): string[] {
  const frames: string[] = []
  const socket = { OPEN: 1, readyState: 1, bufferedAmount: 0, send: (frame: string) => frames.push(frame) }
  const connection = { socket, client: { id: "page", mode: "ui" } } as unknown as Connection
  connections.add(connection)
  onTestFinished(() => void connections.delete(connection))
  return frames
}

const runOf = (origin: RunOrigin) => ({
  runId: `run-${origin}`,
  sessionKey: "agent:main:chat",
  origin,
  promptIsOpen: () => false,
})

test.each<[RunOrigin, string[]]>([
  ["chat", ["started", "final"]],
  ["task", ["started", "final"]],
  ["channel", ["started", "final"]],
  ["acp", []],
])("a run of the origin %s emits the chat events %j", (origin, states) => {
  const frames = listen()
  const reply = { role: "assistant", id: "reply", timestamp: 1, content: [{ type: "text", text: "Done" }] }
  const events = [
    { type: "started", startedAt: 1 },
    { type: "message", message: reply },
    { type: "ended", endedAt: 2, outcome: "completed" },
  ] as RunEvent[]
  for (const event of events) broadcastChatEvents(event, runOf(origin))
  expect(frames.map(frame => JSON.parse(frame).payload.state)).toEqual(states)
})

test("streaming a long reply sends less than 30 times its length", () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const frames = listen()
  const emitBatched = batchText(broadcastChatEvents, pauseForChat)
  const delta = "word ".repeat(20)
  let text = ""
  for (let piece = 0; piece < 1350; piece++) {
    text += delta
    emitBatched({ type: "text", messageId: "long", delta, text }, runOf("chat"))
    vi.advanceTimersByTime(10)
    if (piece === 10) expect(frames).toHaveLength(1)
  }
  vi.runAllTimers()
  expect(JSON.parse(frames.at(-1)!).payload.message.content[0].text).toBe(text)
  expect(frames.join("").length).toBeLessThan(30 * text.length)
})
