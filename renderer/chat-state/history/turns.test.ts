import { expect, test } from "vitest"
import type { ChatMessage } from "../types.ts"
import { mergeHistoryTurns } from "./merge/merge-turns.ts"
import { withUnsavedReplies } from "./merge/unsaved-replies.ts"
import { detectSelectedSkill } from "./selected-skill.ts"
import { assignTurnKeys, freezeDisplayText, groupTurns, isUserBoundary } from "./turns.ts"

const key = "agent:main:main"
/**
 * Parses a message: "u1 Hi" is the user's message `u1`, "a1 Hi" a reply, and "f1 Hi" a frozen reply, which keeps the
 * text "read".
 */
function message(line: string): ChatMessage {
  const [name = "", content] = line.split(" ")
  const [id, role] = [name, name.startsWith("u") ? "user" : "assistant"]
  return { id, role, content, ...(name.startsWith("f") && { _displayTextSnapshot: "read" }) }
}
const list = (...lines: string[]) => assignTurnKeys(key, lines.map(message))
const linesOf = (messages: ChatMessage[]) =>
  messages.map(({ id, content, _displayTextSnapshot }) => `${id} ${_displayTextSnapshot ?? content}`)

test("the keys of messages stay the same when a history is reloaded", () => {
  const twins = [1, 2].map(() => ({ role: "user", timestamp: 5, content: "Hi" }))
  const first = assignTurnKeys(key, twins)
  expect(first.map(({ _turnKey }) => _turnKey)).toEqual([`${key}:history:5:0`, `${key}:history:5:1`])
  expect(assignTurnKeys(key, twins)).toEqual(first)
  expect(assignTurnKeys(key, first)).toEqual(first)
})

test("a tool result begins no turn", () => {
  expect(isUserBoundary({ role: "user", content: [{ type: "tool_result" }] })).toBe(false)
  expect(isUserBoundary({ role: "user", content: [] })).toBe(true)
  expect(groupTurns(list("u1 a", "a1 b", "u2 c")).map(({ messages }) => messages.length)).toEqual([2, 1])
})

test("only replies before the given turn keep their displayed text", () => {
  const messages = list("u1 a", "a1 raw", "u2 b", "a2 raw")
  const rendered = new Map([[messages[1]!._renderKey!, "drawn"]])
  const frozen = freezeDisplayText(messages, messages[2]!._turnKey!, rendered, ({ content }) =>
    String(content),
  )
  expect(linesOf(frozen)).toEqual(["u1 a", "a1 drawn", "u2 b", "a2 raw"])
})

test.each<[what: string, local: string[], server: string[], merged: string[]]>([
  ["new texts replace old ones", ["u1 a", "a1 old"], ["u1 a", "a1 new"], ["u1 a", "a1 new"]],
  ["a frozen reply keeps its text", ["u1 a", "f1 old"], ["u1 a", "f1 new"], ["u1 a", "f1 read"]],
  [
    "earlier turns with a frozen reply stay above",
    ["u1 a", "f1 b", "u2 c"],
    ["u2 c"],
    ["u1 a", "f1 read", "u2 c"],
  ],
  ["other earlier turns are dropped", ["u1 a", "a1 b", "u2 c"], ["u2 c"], ["u2 c"]],
  [
    "a history without any known message is added below",
    ["u1 a", "f1 b"],
    ["u8 x", "a8 y"],
    ["u1 a", "f1 read", "u8 x", "a8 y"],
  ],
  ["a reply isn't duplicated if its turn differs", ["f1 b"], ["u1 a", "f1 b"], ["u1 a", "f1 read"]],
  [
    "a new step is inserted before its reply",
    ["u1 a", "f1 b"],
    ["u1 a", "a0 step", "f1 b"],
    ["u1 a", "a0 step", "f1 read"],
  ],
])("merging a reloaded history: %s", (_what, local, server, merged) => {
  const loaded = server.map(message).map(({ _displayTextSnapshot, ...plain }) => plain)
  const once = mergeHistoryTurns(list(...local), assignTurnKeys(key, loaded as ChatMessage[]))
  expect(linesOf(once)).toEqual(merged)
  expect(linesOf(mergeHistoryTurns(once, assignTurnKeys(key, loaded as ChatMessage[])))).toEqual(merged)
})

test("attachments never move to another prompt", () => {
  const file = { fileName: "a.png", mimeType: "image/png", fileSize: 1, preview: null, filePath: "/a.png" }
  const [own] = list("u1 mine")
  const merged = mergeHistoryTurns([{ ...own!, _attachedFiles: [file] }], list("u2 other"))
  expect(merged[0]?._attachedFiles).toBeUndefined()
})

test.each<[what: string, loaded: string[], expected: string[]]>([
  ["stays while the history has no reply", ["u1 a", "u2 c"], ["u1 a", "a1 b", "u2 c"]],
  ["is replaced by the stored reply", ["u1 a", "a9 real", "u2 c"], ["u1 a", "a9 real", "u2 c"]],
  ["is dropped together with its prompt", ["u2 c"], ["u2 c"]],
])("a finished reply that isn't stored yet %s", (_what, loaded, expected) => {
  const shown = [message("u1 a"), { ...message("a1 b"), _runId: "u1" }]
  expect(linesOf(withUnsavedReplies(loaded.map(message), shown))).toEqual(expected)
})

test.each([
  ["explicit", "", "C:\\skills\\pdf\\SKILL.md", "pdf"],
  ["explicit", "/skill notes make", "/skills/pdf/SKILL.md", "notes"],
  ["automatic", "", "/skills/pdf/SKILL.md", undefined],
])("a selected skill is detected only in explicit mode: %s %s", (mode, command, manifest, name) => {
  const block = `[TESSRO_INTERNAL_SKILL_ROUTING]\nSelection mode: ${mode}\nSkill manifest: ${manifest}\n[/TESSRO_INTERNAL_SKILL_ROUTING]`
  expect(detectSelectedSkill(`${command}\n${block}`)?.name).toBe(name)
})
