import { expect, test } from "vitest"
import { promptText } from "../acp/prompt-text.ts"
import type { PromptBlock } from "../protocol/messages.ts"
import { summaryFields } from "./summary.ts"

const words = { type: "text" as const, text: "Sum it up" }
const file = { type: "resource_link" as const, uri: "/staging/1/report.pdf", name: "report.pdf" }
const image = {
  type: "image" as const,
  uri: "/staging/2/0.png",
  _meta: { tarvo: { stagingId: "2", fileName: "cat.png" } },
}
const description = {
  type: "text" as const,
  text: "A cat on a mat",
  _meta: { tarvo: { described: [{ uri: "/staging/2/0.png", fileName: "cat.png" }] } },
}

test.each<[string | undefined, PromptBlock[]]>([
  ["Sum it up", [words, file]],
  ["report.pdf, cat.png", [{ type: "text", text: "" }, file, image]],
  ["Sum it up", [words, description]],
  ["cat.png", [description]],
  ["src", [{ type: "resource_link", uri: "/home/me/src" }]],
  [undefined, [{ type: "text", text: "/start" }]],
])("a chat gets the title %j", (title, prompt) => {
  const content = [{ type: "text" as const, text: promptText(prompt, "/home/me") }]
  const message = { role: "user" as const, id: "1", timestamp: 0, content }
  const entry = { sessionId: "1", sessionFile: "1.jsonl", updatedAt: 0 }
  expect(summaryFields(entry, message, prompt).derivedTitle).toBe(title)
})
