import { expect, test, vi } from "vitest"
import { initTranslations } from "../../core/i18n.ts"
import { extractMessageText, extractTextSegments } from "./display-text.ts"
import { extractImages } from "./extract-images.ts"
import { isInternalNoticeText, isInternalStepText } from "./internal-texts.ts"
import { stripLeadingStepTexts } from "./leading-steps.ts"
import { isLocalMediaUrl, stripMediaReferences } from "./media-references.ts"
import { messageContentText } from "./message-content.ts"
import { formatMessageTime } from "./time-label.ts"
import { extractToolCalls } from "./tool-calls.ts"
import { typedPrompt } from "./typed-prompt.ts"
import { cleanUserMessageText } from "./user-text.ts"
import { isHiddenHistoryMessage, isHiddenMessage } from "./visibility.ts"

const texts = (...values: string[]) => values.map(text => ({ type: "text", text }))
const reply = (content: unknown, fields = {}) => ({ role: "assistant", content, ...fields })
const fence = "```"

test("of several growing snapshots of a text, only the last one is shown", () => {
  expect(extractMessageText(reply(texts("Hel", "Hello", "Hello ", "World")))).toBe("Hello\n\nWorld")
  expect(messageContentText(texts(" ", "Hel", "Hello", "World"))).toBe("Hello\nWorld")
  expect(extractTextSegments(reply(texts("Step one.", "Step one. Step two.", "Else")))).toEqual([
    "Step one.",
    "Step two.",
    "Else",
  ])
})

const described = `[系统已使用 doubao-seed 理解用户本轮上传的图片。]
一个圆圈
[Current uploaded media files for tool/skill use.]
circle.png (image/png): /staged/1.png`

test.each([
  ["a plain text", "Hi there", "Hi there"],
  ["markers", "Look [media attached: /a/b.png (image/png)] here\n[message_id: 7]", "Look here"],
  [
    "a sender as a fenced block",
    `Sender (untrusted metadata):\n${fence}json\n{"a":{"b":1}}\n${fence}\n\nHi`,
    "Hi",
  ],
  ["a sender as an object", 'Sender: {"name":"Ann"}\nhi', "hi"],
  ["a sender with a nested object", 'Sender (x): {"a":{"b":1}}\nhi', "}\nhi"],
  ["a sender on a line", "Sender (x): Ann\n\nhi", "hi"],
  [
    "both headers and a time",
    `Conversation info (x):\n${fence}\n1\n${fence}\n[Tue 2026-01-06 09:30 UTC] hi`,
    "hi",
  ],
  ["an image that the application described", `What is it?\n${described}`, "What is it?"],
  ["a described image without a text", `Process the attached file(s).\n${described}`, ""],
  ["an image with a description", "[Image]\nUser text:\nWhat is it?\nDescription:\nA cat", "What is it?"],
  [
    "an image with a description, but without a text",
    "[Image]\nUser text:\nProcess the attached file(s).\nDescription:\nA cat",
    "",
  ],
  ["an image followed directly by a text", "[Image] What is it?\nDescription:\nA cat", "What is it?"],
  [
    "the user's own description",
    "Write an issue.\nDescription:\nIt is slow",
    "Write an issue.\nDescription:\nIt is slow",
  ],
  [
    "attached notes",
    "[TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]\nnotes\n[/TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]\n\nUser request: Why?",
    "Why?",
  ],
  [
    "two selected skills",
    "Look\n\n[TESSRO_INTERNAL_SKILL_ROUTING]\none\n[/TESSRO_INTERNAL_SKILL_ROUTING]\n\n[TESSRO_INTERNAL_SKILL_ROUTING]\ntwo\n[/TESSRO_INTERNAL_SKILL_ROUTING]",
    "Look",
  ],
  ["a selected skill", "/skill review Look at this", "Look at this"],
])("a user's message is reduced to what they typed: %s", (_what, text, shown) => {
  expect(cleanUserMessageText(text)).toBe(shown)
})

test.each([
  [
    "[TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]\nnotes\n[/TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]\n\nUser request:\nWhy?",
    "Why?",
  ],
  ["[TESSRO_INTERNAL_KNOWLEDGE_CONTEXT] The user invoked", ""],
  [
    "Keep it\n\n[TESSRO_INTERNAL_KNOWLEDGE_SAVE_RESULT]\nfailed\n[/TESSRO_INTERNAL_KNOWLEDGE_SAVE_RESULT]",
    "Keep it",
  ],
  ["User request: /skill x y", "User request: /skill x y"],
])("restores the typed text from the prompt %j", (sent, typed) => {
  expect(typedPrompt(sent)).toBe(typed)
})

test("long runs of whitespace don't slow down the cleaning of texts", () => {
  const text = `${" ".repeat(100_000)}x${"\n".repeat(100_000)}x`
  const started = performance.now()
  cleanUserMessageText(`x${text}`)
  extractMessageText(reply(`x${text}`))
  expect(performance.now() - started).toBeLessThan(5000)
})

test.each([
  ["Here it is.\nMEDIA:/home/a/my cat.png", "Here it is."],
  [`MEDIA:"/home/a/my cat.png"\nHere it is.`, "Here it is."],
  ["MEDIA:/home/a/CAT.PNG", "MEDIA:/home/a/CAT.PNG"],
  ["Packed (media:~/x/all.tar.gz).", "Packed ()."],
  ["See /usr/bin and /home/a/.brantlix/media/out/b.pdf, please", "See /usr/bin and , please"],
  ["![a](https://x.org/a.png) ![b](</tmp/my b.png>)", "![a](https://x.org/a.png)"],
  ["Done  \n\n\n\nNO_REPLY\n HEARTBEAT_OK ", "Done"],
])("the reply %j is shown as %j", (text, shown) => expect(extractMessageText(reply(text))).toBe(shown))

test("web URLs stay in a text, whatever file they point to", () => {
  const text = "https://x.org/.brantlix/media/a.png"
  expect(stripMediaReferences(text)).toBe(text)
})

test.each([
  ["", true],
  ["data:image/png;base64,x", false],
  ["HTTPS://x.org/a.png", false],
  ["C:\\a.png", true],
  ["file:///a", true],
  ["pics/a.png?v=2", true],
  ["pics/a.html", false],
  ["cid:a.png", false],
])("the media URL %j is local: %s", (url, local) => expect(isLocalMediaUrl(url)).toBe(local))

const reasoning = { type: "thinking", thinking: "Hm" }

test.each([
  [{ role: "system", content: "x" }, true],
  [reply("no_reply "), true],
  [reply("图片生成中"), true],
  [reply([reasoning, ...texts("")]), true],
  [reply([reasoning, ...texts("So")]), false],
  [reply([{ type: "tool_use", name: "x" }]), false],
  [{ role: "user", content: "[Brantlix heartbeat poll] " }, true],
  [{ role: "user", content: "", text: "[Inter-session message] x" }, true],
  [{ role: "user", content: "Current time: Tuesday / 2026-01-06 09:30 UTC" }, true],
  [{ role: "user", content: "Current time?" }, false],
  [null, false],
])("the message %j is hidden: %s", (message, hidden) => expect(isHiddenMessage(message)).toBe(hidden))

test("stored messages with tool calls are shown, tool results are hidden", () => {
  const calls = { tool_calls: [{ id: "1", function: { name: "read", arguments: "{" } }] }
  expect(isHiddenHistoryMessage(reply([reasoning], calls))).toBe(false)
  expect(isHiddenHistoryMessage({ role: "toolResult", content: "x" })).toBe(true)
})

test("internal notices and steps are recognised by their text", () => {
  expect(isInternalNoticeText("Go on\nContinue the Brantlix runtime event.")).toBe(true)
  expect(isInternalNoticeText("System (untrusted): x")).toBe(true)
  expect(isInternalStepText("Handle the result internally. Do not relay it to the user.")).toBe(true)
  expect(isInternalStepText("I'll read the file.")).toBe(false)
})

test("tool calls are read from content blocks, or else from the message's own list", () => {
  const listed = [
    { id: 1, function: { name: "a", arguments: '{"b":1}' } },
    { name: "c", arguments: "{" },
    {},
    null,
  ]
  expect(extractToolCalls(reply("", { toolCalls: listed }))).toEqual([
    { id: "", name: "a", input: { b: 1 } },
    { id: "", name: "c", input: "{" },
  ])
  const block = { type: "toolCall", id: "t", name: "d", arguments: { e: 1 } }
  expect(extractToolCalls(reply([block], { toolCalls: listed }))).toEqual([
    { id: "t", name: "d", input: { e: 1 } },
  ])
})

test("images are extracted unless only the gateway can open them", () => {
  const image = (fields: object) => ({ type: "image", ...fields })
  const source = { type: "url", url: "https://x.org/a" }
  const content = [
    image({ source: { type: "base64", media_type: "image/png", data: "AA" } }),
    image({ source }),
    image({ source: { ...source, url: "/api/chat/media/1" } }),
    image({ data: "BB" }),
    image({ url: "https://x.org/b" }),
    null,
  ]
  expect(extractImages(reply(content))).toEqual([
    { mimeType: "image/png", data: "AA" },
    { mimeType: "image/jpeg", url: "https://x.org/a" },
    { mimeType: "image/jpeg", data: "BB" },
  ])
})

test.each([
  [["Reading  the file.", "Now\nediting."], "Reading the file.\nNow editing. Done.", "Done."],
  [["Reading (1)."], "Reading (1).", "Reading (1)."],
  [["Else", "Reading."], "Reading. Done.", "Reading. Done."],
  [["Read it"], "Readit. Done.", "Readit. Done."],
])("after the steps %j, the reply %j is shown as %j", (steps, text, shown) => {
  expect(stripLeadingStepTexts(text, steps)).toBe(shown)
})

test("times in seconds and in milliseconds get the same label", async () => {
  await initTranslations("en")
  vi.useFakeTimers({ now: 2e12 })
  for (const time of [2e9 - 7260, 2e12 - 7_260_000, String(2e9 - 7260)])
    expect(formatMessageTime(time)).toBe("2h ago")
  expect(formatMessageTime(2e12 - 59_999)).toBe("just now")
  expect(formatMessageTime("soon")).toBe("")
  vi.useRealTimers()
})
