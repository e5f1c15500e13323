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

test("keeps what others wrote into an entry, and does not bring back one that they removed", () => {
  write(JSON.stringify({ "agent:main:a": entry }))
  expect(changeEntry("agent:main:a", { modelOverride: "p/m" })).toBe(true)
  expect(readIndex("main")["agent:main:a"]).toEqual({ ...entry, modelOverride: "p/m" })

  write("{}")
  expect(changeEntry("agent:main:a", { modelOverride: "p/m" })).toBe(false)
  expect(() => appendMessage("agent:main:a", message("late"))).toThrow(SessionGone)
  expect(readIndex("main")).toEqual({})
})

test("an edit of the application outlives a change that had read the index before it", () => {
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
  ["cut short", (text: string) => text.slice(0, text.lastIndexOf("theirs")), ["a", "b"]],
  ["damaged within", (text: string) => text.replace('"theirs"', "\0\0\0"), ["b", "c"]],
])("saves the chats that are whole when the session list is %s", (_name, damage, saved) => {
  const keys = ["a", "b", "c"].map(name => [`agent:main:${name}`, entry])
  write(damage(JSON.stringify(Object.fromEntries(keys), null, 2)))
  expect(Object.keys(readIndex("main"))).toEqual(saved.map(name => `agent:main:${name}`))
  expect(readdirSync(folder()).filter(name => name.includes("broken"))).toHaveLength(1)
})

test.each([
  ["after the list, which a kill kept from following", 2000, "Hello"],
  // In a copied home, this is true of all transcripts, and each start would read them again.
  ["before the list", 0, undefined],
])("a transcript that was written to %s", (_name, seconds, preview) => {
  write(JSON.stringify({ "agent:main:a": entry }))
  const transcript = join(folder(), "1.jsonl")
  writeFileSync(transcript, JSON.stringify({ type: "message", message: message("Hello") }))
  utimesSync(join(folder(), "sessions.json"), 1000, 1000)
  utimesSync(transcript, 900 + seconds, 900 + seconds)
  expect(readIndex("main")["agent:main:a"]?.lastMessagePreview).toBe(preview)
})

test("an entry that is none gives way to a new one", () => {
  write('{"agent:main:a": "text", "agent:main:b": {"sessionId": 5}}')
  for (const key of ["agent:main:a", "agent:main:b"]) {
    ensureEntry(key)
    appendMessage(key, message("Hello"))
    expect(readMessages(key)).toHaveLength(1)
  }
})

test("an emptied session list is made anew from the transcripts that are there", () => {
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

test("a damaged session list stays for a later rescue while the disk is full", () => {
  write(JSON.stringify({ "agent:main:a": entry }, null, 2).slice(0, -1))
  const inTheWay = join(folder(), `sessions.json.${process.pid}.tmp`)
  mkdirSync(inTheWay)
  expect(() => readIndex("main")).toThrow()
  rmSync(inTheWay, { recursive: true })
  expect(Object.keys(readIndex("main"))).toEqual(["agent:main:a"])
})

test("a record that a full disk cut in half does not swallow the next one", () => {
  const { sessionFile } = ensureEntry("agent:main:a")
  appendMessage("agent:main:a", message("one"))
  writeFileSync(join(folder(), sessionFile), '{"type":"message","mess', { flag: "a" })
  appendMessage("agent:main:a", message("two"))
  expect(readMessages("agent:main:a").map(({ id }) => id)).toEqual(["one", "two"])
})

test("the list on disk follows the words of a chat, and not each result of a tool", () => {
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

test("a transcript that was changed in place is read anew", () => {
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
