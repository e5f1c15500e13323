import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { setImmediate as nextTurn } from "node:timers/promises"
import { expect, test } from "vitest"
import { createSessionsHostService } from "./sessions-service.ts"
import { messageLine, testSessions } from "./testing/test-sessions.ts"

const sessions = createSessionsHostService()
const key = "agent:main:one"
const user = (content: unknown, timestamp?: number) => messageLine({ role: "user", content, timestamp })
const indexAt = (at: (name: string) => string) => JSON.parse(readFileSync(at("sessions.json"), "utf8"))

test("deleting a session removes its files, even one elsewhere, and its entry in the index", async () => {
  const { home, at } = testSessions({
    "sessions.json": { [key]: { sessionFile: "abc.jsonl" }, "agent:main:two": "abcd" },
    "abc.jsonl": "",
    "abc.deleted.jsonl": "",
    "abc.trajectory.jsonl": "",
    "abc.jsonl.reset.2026": "",
    "abcd.jsonl": "",
    "abc.txt": "",
  })
  const runtimeFile = join(home, "run.jsonl")
  writeFileSync(runtimeFile, "")
  writeFileSync(
    at("abc.trajectory-path.json"),
    JSON.stringify({ traceSchema: "brantlix-trajectory-pointer", runtimeFile }),
  )
  expect(await sessions.delete({ id: key })).toEqual({ success: true })
  expect(readdirSync(dirname(at("x"))).sort()).toEqual(["abc.txt", "abcd.jsonl", "sessions.json"])
  expect(existsSync(runtimeFile)).toBe(false)
  expect(readFileSync(at("sessions.json"), "utf8")).toBe('{\n  "agent:main:two": "abcd"\n}')
  // This session's transcript is already gone.
  expect(await sessions.delete({ id: "agent:main:two" })).toEqual({ success: true })
})

test("deleting a session leaves no transcript behind if the gateway still writes to it", async () => {
  const { at } = testSessions({ "sessions.json": { [key]: "abc" }, "abc.jsonl": "" })
  const deleted = sessions.delete({ id: key })
  while (existsSync(at("abc.jsonl"))) await nextTurn()
  // The gateway writes to a transcript as long as its session is listed.
  if (key in indexAt(at)) writeFileSync(at("abc.jsonl"), "The last words")
  expect(await deleted).toEqual({ success: true })
  expect(existsSync(at("abc.jsonl"))).toBe(false)
})

test("a session that can't be deleted stays listed", async () => {
  const { at } = testSessions({ "sessions.json": { [key]: "abc", "agent:main:out": "../../../out" } })
  mkdirSync(at("abc.jsonl"))
  expect(await sessions.delete({ sessionKey: key })).toMatchObject({ success: false })
  expect(await sessions.delete({ sessionKey: "agent:main:out" })).toMatchObject({
    success: false,
    error: expect.stringMatching(/^Resolved session path is outside the agent sessions dir: /),
  })
  expect(indexAt(at)).toHaveProperty([key])
})

test("a session can be renamed in either layout of the index", async () => {
  const entry = { sessionId: "abc", own: [1] }
  const { at } = testSessions({
    "sessions.json": {
      [key]: entry,
      "agent:main:bare": "abc",
      sessions: [{ key: "agent:main:two", own: 1 }],
    },
  })
  expect(await sessions.rename({ id: key, title: " My chat " })).toEqual({ success: true })
  expect(await sessions.rename({ id: "agent:main:two", label: "Two" })).toEqual({ success: true })
  expect(indexAt(at)).toEqual({
    [key]: { ...entry, label: "My chat" },
    "agent:main:bare": "abc",
    sessions: [{ key: "agent:main:two", own: 1, label: "Two" }],
  })
  for (const [id, title, error] of [
    [key, " ", "Label cannot be empty"],
    ["agent:main:bare", "x", "Session not found in sessions.json: agent:main:bare"],
    ["agent:main", "x", "Malformed sessionKey: agent:main"],
    ["agent:../x:one", "x", "Invalid agentId in sessionKey: ../x"],
  ] as const) {
    expect(await sessions.rename({ id, title })).toEqual({ success: false, error })
  }
  await expect(sessions.rename({ id: "main", title: "x" })).rejects.toThrow("Invalid sessionKey: main")
})

test("summaries come in the requested order, with text, time and workspace", async () => {
  const time = 1_767_225_600_000
  const { home } = testSessions(
    {
      "sessions.json": {
        [key]: "one",
        "agent:main:polled": "polled",
        "agent:main:old": "old",
        "agent:main:described": "described",
        "agent:main:pictures": "pictures",
      },
      "one.jsonl":
        user("[Brantlix heartbeat poll]") +
        "cut off\r\n" +
        user([{ type: "text", text: "[Working directory: /w]\n\nRead\u2028it" }], time) +
        messageLine({ role: "assistant", content: "x".repeat(400_000), timestamp: time / 1000 + 5 }) +
        user("Thanks"),
      "polled.jsonl": user("[Brantlix heartbeat poll]", time),
      "described.jsonl": `${JSON.stringify({
        type: "message",
        message: { role: "user", content: "Who?\nA cat." },
        prompt: [
          { type: "text", text: "Who?" },
          { type: "text", text: "A cat.", _meta: { tarvo: { described: [{}] } } },
        ],
      })}\n`,
      "pictures.jsonl":
        user("[Working directory: /w]\n\n") +
        user("[Inter-session message] sourceSession=image_generate:1\nstatus: ok") +
        user("[Working directory: /w]\n\n[Resource link (A\\(1\\))] /sent/a.pdf") +
        user("[Working directory: /w]\n\nRead it\n[Resource link] /sent/b.pdf"),
      // None of the last messages has a time.
      "old.jsonl": user("Old", time) + user("Later").repeat(30),
    },
    { stateDir: "state-dir" },
  )
  mkdirSync(join(home, "state-dir", "state"))
  const database = new DatabaseSync(join(home, "state-dir", "state", "brantlix.sqlite"))
  database.exec(`CREATE TABLE acp_sessions (session_key TEXT, cwd TEXT, runtime_options_json TEXT);
    INSERT INTO acp_sessions VALUES ('${key}', '/column', '{"cwd": " /w "}'), ('agent:main:old', '/column', 'no json')`)

  const asked = [
    ...["agent:main:polled", "main", key],
    ...["agent:main:gone", "agent:main:old", "agent:main:described", "agent:main:pictures"],
  ]
  const { summaries } = await sessions.summaries({ sessionKeys: asked })
  expect(summaries).toEqual([
    {
      sessionKey: asked[0],
      firstUserText: null,
      lastTimestamp: time,
      workspacePath: null,
      heartbeatOnly: true,
    },
    { sessionKey: key, firstUserText: "Read\u2028it", lastTimestamp: time + 5000, workspacePath: "/w" },
    { sessionKey: asked[3], firstUserText: null, lastTimestamp: null, workspacePath: null },
    { sessionKey: asked[4], firstUserText: "Old", lastTimestamp: time, workspacePath: "/column" },
    { sessionKey: asked[5], firstUserText: "Who?", lastTimestamp: null, workspacePath: null },
    { sessionKey: asked[6], firstUserText: "Read it", lastTimestamp: null, workspacePath: null },
  ])
  database.close()
})

test("the history has the last messages, however long the transcript is", async () => {
  const lines = Array.from(
    { length: 1500 },
    (_, n) => `${user(`${n} ${"ä".repeat(300)}`)}{"type":"other"}\r\n`,
  )
  testSessions({ "sessions.json": { [key]: "abc" }, "abc.jsonl": lines.join(""), "empty.jsonl": "" })
  const numbers = async (payload: object) => {
    const response = await sessions.history(payload as { sessionKey: string })
    if (!response.success) return response.error
    return response.messages.map(message => Number.parseInt((message as { content: string }).content, 10))
  }
  const last = (count: number) => Array.from({ length: count }, (_, n) => 1500 - count + n)
  expect(await numbers({ sessionKey: key, limit: 10 })).toEqual(last(10))
  expect(await numbers({ sessionKey: key, limit: 5000 })).toEqual(last(1000))
  expect(await numbers({ agentId: "main", sessionId: "abc", limit: "5" })).toEqual(last(200))
  expect(await numbers({ agentId: "main", sessionId: "empty" })).toEqual([])
  expect(await numbers({ agentId: "main", sessionId: "gone" })).toBe("Transcript not found")
  expect(await numbers({ agentId: "main", sessionId: "../abc" })).toBe("Invalid transcript identifier")
  expect(await numbers({ agentId: "main" })).toBe("agentId and sessionId are required")
  expect(await numbers({ sessionKey: "agent:main:none" })).toBe("Transcript not found")
})

test("each turn has its duration, and its position counted from the end", async () => {
  const at = (seconds: number) => ({ timestamp: new Date(1_767_225_600_000 + seconds * 1000).toISOString() })
  testSessions({
    "sessions.json": { [key]: "abc" },
    "abc.jsonl": [
      messageLine({ role: "user", content: "[Working directory: /w]\n\nGo" }, at(0)),
      messageLine({ role: "assistant", content: "" }, at(2)),
      messageLine({ role: "user", content: "[Inter-session message] hi" }, at(3)),
      messageLine({ role: "toolResult", content: "" }, at(5)),
      messageLine({ role: "user", content: "Go" }, at(10)),
      messageLine({ role: "user", content: "Go" }, at(20)),
      messageLine({ role: "assistant", content: "" }, at(21)),
    ].join(""),
  })
  expect(await sessions.turnTimings({ sessionKey: key })).toEqual({
    success: true,
    timings: [
      { normalizedUserText: "Go", userOccurrenceFromTail: 3, durationMs: 5000 },
      { normalizedUserText: "Go", userOccurrenceFromTail: 1, durationMs: 1000 },
    ],
  })
  expect(await sessions.turnTimings({ sessionKey: " " })).toMatchObject({ error: "sessionKey is required" })
})
