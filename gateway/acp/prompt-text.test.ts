import { expect, test } from "vitest"
import { promptText } from "./prompt-text.ts"

test("promptText adds the working directory, and escapes resource links", () => {
  const prompt = [
    { type: "text" as const, text: "Read it" },
    { type: "image" as const, uri: "/s/b.png", data: "" },
    { type: "resource_link" as const, uri: "/s/a\n.pdf", name: "a.pdf" },
    { type: "resource_link" as const, uri: "/s/c\u0007[1].pdf", title: "Q(1)" },
  ]
  expect(promptText(prompt, "/w")).toBe(
    "[Working directory: /w]\n\nRead it\n[Resource link] /s/a\\n.pdf\n[Resource link (Q\\(1\\))] /s/c\\x07[1].pdf",
  )
  expect(promptText([{ type: "text", text: "/help" }])).toBe("/help")
})
