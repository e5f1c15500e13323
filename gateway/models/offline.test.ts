import { readFileSync } from "node:fs"
import { expect, test } from "vitest"
import { lastText, messages, send, start, startWithProvider } from "../testing/chat.ts"
import { completion } from "../testing/provider.ts"

test("the offline agent introduces itself, and can write and list files", async () => {
  const gateway = await start()
  await send(gateway, "Hello")
  expect(lastText(gateway)).toContain("built-in offline agent")
  expect(lastText(gateway)).toContain("Settings → AI Providers")

  await send(gateway, "write notes/a.txt\none\ntwo")
  expect(readFileSync(gateway.path("workspace", "notes", "a.txt"), "utf8")).toBe("one\ntwo")
  await send(gateway, "Write a poem about cats")
  expect(lastText(gateway)).toContain("not a language model")
  await send(gateway, "list notes")
  expect(lastText(gateway)).toContain("a.txt")
  const written = messages(gateway)
    .flatMap(one => one.content)
    .find(block => block.name === "write")
  expect(written.arguments).toEqual({ path: "notes/a.txt", content: "one\ntwo" })
})

test.each([
  ["Что ты умеешь с Python?", "офлайн-агент", "показывает файл"],
  ["你会什么？", "离线智能体", "显示文件内容"],
  ["東京の天気は？", "オフラインエージェント", "ファイルの内容を表示"],
  ["What does 你好 mean?", "offline agent", "shows a file"],
  ["Що ти вмієш?", "offline agent", "shows a file"],
])(
  "the offline agent answers %j in the language of the question, or in English",
  async (question, name, command) => {
    const gateway = await start()
    await send(gateway, question)
    expect(lastText(gateway)).toContain(name)
    await send(gateway, "help")
    expect(lastText(gateway)).toContain(command)
  },
)

test("a model that takes over a chat isn't sent the offline agent's replies", async () => {
  const reply = { events: [...completion.text("Hello"), completion.end()] }
  const { gateway, provider, configWith } = await startWithProvider([reply])
  gateway.configure({})
  await send(gateway, "Hi")
  expect(lastText(gateway)).toContain("offline agent")
  gateway.configure(configWith({}))
  await send(gateway, "And now?")
  expect(provider.requests[0]!.body.messages.slice(1)).toEqual([{ role: "user", content: "Hi\n\nAnd now?" }])
})
