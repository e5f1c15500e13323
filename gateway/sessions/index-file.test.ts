import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { changeEntry, ensureEntry, readIndex } from "./index-file.ts"
import { recordFolder } from "./session-folders.ts"
import { appendMessage, readMessages, SessionGone } from "./transcript.ts"

let state: string
const folder = () => join(state, "agents", "main", "sessions")
const write = (text: string) => {
  mkdirSync(folder(), { recursive: true })
  writeFileSync(join(folder(), "sessions.json"), text)
}

beforeEach(() => {
  state = mkdtempSync(join(tmpdir(), "sessions-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  vi.stubEnv("HOME", state)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  rmSync(state, { recursive: true })
})

const entry = { sessionId: "1", sessionFile: "1.jsonl", updatedAt: 1, label: "Mine", theirs: { kept: true } }
const message = (text: string) => ({
  role: "user" as const,
  id: text,
  timestamp: 0,
  content: [{ type: "text" as const, text }],
})

test("changeEntry keeps other programs' fields, and doesn't recreate a removed entry", () => {
  write(JSON.stringify({ "agent:main:a": entry }))
  expect(changeEntry("agent:main:a", { modelOverride: "p/m" })).toBe(true)
  expect(readIndex("main")["agent:main:a"]).toEqual({ ...entry, modelOverride: "p/m" })

  write("{}")
  expect(changeEntry("agent:main:a", { modelOverride: "p/m" })).toBe(false)
  expect(() => appendMessage("agent:main:a", message("late"))).toThrow(SessionGone)
  expect(readIndex("main")).toEqual({})
})

test("changeEntry keeps what the application changes in the meantime", () => {
  write(JSON.stringify({ "agent:main:a": entry }))
  const renamed = { ...entry, label: "Renamed meanwhile" }
  const fields = {
    // Read when the new text is created, so after the old one was read.
    get lastMessagePreview() {
      if (readIndex("main")["agent:main:a"]?.label === "Mine")
        write(JSON.stringify({ "agent:main:a": renamed, "agent:main:b": entry }))
      return "Hello"
    },
  }
  changeEntry("agent:main:a", fields)
  expect(readIndex("main")).toEqual({
    "agent:main:a": { ...renamed, lastMessagePreview: "Hello" },
    "agent:main:b": entry,
  })
})

test.each([
  ["truncated", (text: string) => text.slice(0, text.lastIndexOf("theirs")), ["a", "b"]],
  ["partly corrupt", (text: string) => text.replace('"theirs"', "\0\0\0"), ["b", "c"]],
])("a %s session index keeps its intact chats", (_name, damage, saved) => {
  const keys = ["a", "b", "c"].map(name => [`agent:main:${name}`, entry])
  write(damage(JSON.stringify(Object.fromEntries(keys), null, 2)))
  expect(Object.keys(readIndex("main"))).toEqual(saved.map(name => `agent:main:${name}`))
  expect(readdirSync(folder()).filter(name => name.includes("broken"))).toHaveLength(1)
})

test.each([
  ["after the session index (a crash) updates its entry", 2000, "Hello"],
  // In a copied home, this is true of all transcripts, and each start would read them again.
  ["before the session index isn't read again", 0, undefined],
])("a transcript written %s", (_name, seconds, preview) => {
  write(JSON.stringify({ "agent:main:a": entry }))
  const transcript = join(folder(), "1.jsonl")
  writeFileSync(transcript, JSON.stringify({ type: "message", message: message("Hello") }))
  utimesSync(join(folder(), "sessions.json"), 1000, 1000)
  utimesSync(transcript, 900 + seconds, 900 + seconds)
  expect(readIndex("main")["agent:main:a"]?.lastMessagePreview).toBe(preview)
})

test("an invalid entry of the session index is replaced", () => {
  write('{"agent:main:a": "text", "agent:main:b": {"sessionId": 5}}')
  for (const key of ["agent:main:a", "agent:main:b"]) {
    ensureEntry(key)
    appendMessage(key, message("Hello"))
    expect(readMessages(key)).toHaveLength(1)
  }
})

test("an empty session index is rebuilt from the existing transcripts", () => {
  for (const name of ["kept", "deleted"]) {
    const key = `agent:main:${name}`
    // Recorded before the session has an entry.
    recordFolder(key, key, state)
    const { sessionId } = ensureEntry(key, { label: "Mine" })
    recordFolder(key, sessionId, state)
    if (name === "kept") appendMessage(key, message("Hello"))
  }
  write("")
  expect(readIndex("main")).toEqual({ "agent:main:kept": expect.objectContaining({ label: "Mine" }) })
  expect(readMessages("agent:main:kept")).toHaveLength(1)
})

test("a corrupt session index is kept if its repair can't be written", () => {
  write(JSON.stringify({ "agent:main:a": entry }, null, 2).slice(0, -1))
  const inTheWay = join(folder(), `sessions.json.${process.pid}.tmp`)
  mkdirSync(inTheWay)
  expect(() => readIndex("main")).toThrow()
  rmSync(inTheWay, { recursive: true })
  expect(Object.keys(readIndex("main"))).toEqual(["agent:main:a"])
})

test("a record that was truncated on a full disk doesn't corrupt the next one", () => {
  const { sessionFile } = ensureEntry("agent:main:a")
  appendMessage("agent:main:a", message("one"))
  writeFileSync(join(folder(), sessionFile), '{"type":"message","mess', { flag: "a" })
  appendMessage("agent:main:a", message("two"))
  expect(readMessages("agent:main:a").map(({ id }) => id)).toEqual(["one", "two"])
})

test("messages update the stored session index, and tool results don't", () => {
  vi.useFakeTimers()
  ensureEntry("agent:main:a")
  const written = () => {
    vi.advanceTimersByTime(2000)
    return JSON.parse(readFileSync(join(folder(), "sessions.json"), "utf8"))["agent:main:a"]
  }
  appendMessage("agent:main:a", message("Look"))
  const before = written()
  expect(before).toMatchObject({ derivedTitle: "Look", lastMessagePreview: "Look" })
  const call = { toolCallId: "1", toolName: "list", isError: false }
  appendMessage("agent:main:a", { ...message("seen.txt"), ...call, role: "toolResult" })
  expect(written()).toEqual(before)
  appendMessage("agent:main:a", { ...message("Found it"), role: "assistant" })
  // The application renames the chat before the new summary is on disk.
  write(JSON.stringify({ "agent:main:a": { ...before, label: "Mine" } }))
  expect(readIndex("main")["agent:main:a"]).toMatchObject({ label: "Mine", lastMessagePreview: "Found it" })
  expect(written()).toMatchObject({ label: "Mine", lastMessagePreview: "Found it" })
})

test("a transcript that was edited in place is read again", () => {
  const { sessionFile } = ensureEntry("agent:main:a")
  const texts = () => readMessages("agent:main:a").map(({ id }) => id)
  appendMessage("agent:main:a", message("one"))
  expect(texts()).toEqual(["one"])
  appendMessage("agent:main:a", message("two"))
  expect(texts()).toEqual(["one", "two"])
  const file = join(folder(), sessionFile)
  writeFileSync(file, readFileSync(file, "utf8").replaceAll("one", "1st"))
  expect(texts()).toEqual(["1st", "two"])
})
