import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { send, start } from "../testing/chat.ts"
import { completion, startProvider } from "../testing/provider.ts"
import { startTelegram } from "../testing/services/telegram.ts"

const textReply = (words: string) => ({ events: [...completion.text(words), completion.end()] })
const tooLong = { status: 400, message: "prompt is too long: 300000 tokens > 100000 maximum" }
const guestsChat = "agent:main:telegram:default:direct:43"

/** Creates a home folder with a chat of an earlier version, in which nothing marks a guest's messages. */
function homeWithOldChat(): string {
  const home = mkdtempSync(join(tmpdir(), "guests-"))
  const sessions = join(home, ".brantlix/agents/main/sessions")
  const record = (id: string, role: string, text: string) => {
    const message = { role, id, timestamp: 1, content: [{ type: "text", text }], stopReason: "stop" }
    return JSON.stringify({ type: "message", id, timestamp: "2026-01-01T00:00:00Z", message })
  }
  const lines = [
    record("telegram:default:old", "user", "I am Zoe"),
    record("a", "assistant", "Hello Zoe"),
    record("user:1", "user", "Ann owes me money"),
    record("b", "assistant", "Noted: Ann"),
  ]
  mkdirSync(sessions, { recursive: true })
  writeFileSync(join(sessions, "old.jsonl"), `${lines.join("\n")}\n`)
  const index = { [guestsChat]: { sessionId: "old", sessionFile: "old.jsonl", updatedAt: Date.now() } }
  writeFileSync(join(sessions, "sessions.json"), JSON.stringify(index))
  return home
}

test("compaction for a guest doesn't affect the user's context in the same chat, nor vice versa", async () => {
  const provider = await startProvider(textReply("I see"))
  const telegram = await startTelegram()
  for (const one of [provider, telegram]) onTestFinished(one.close)
  const acme = { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k", models: [] }
  const gateway = await start({
    home: homeWithOldChat(),
    config: {
      channels: { telegram: { ...telegram.account, allowFrom: ["42"], dmPolicy: "open" } },
      models: { providers: { acme } },
      agents: { defaults: { model: "acme/large" } },
    },
    env: telegram.env,
  })
  let answers = 0
  const sentMessages = () => JSON.stringify(provider.requests.at(-1)!.body.messages)
  const guestSays = async (text: string) => {
    telegram.sendToBot("43", text)
    await gateway.until(() => telegram.sentByBot().length > answers, "an answer")
    answers = telegram.sentByBot().length
  }

  provider.play(tooLong, textReply("Zoe wants shoes"), textReply("Which size?"))
  await guestSays("I want shoes")
  expect(JSON.stringify(provider.requests.at(-2)!.body.messages)).toContain("I am Zoe")
  expect(JSON.stringify(provider.requests)).not.toContain("Ann")

  // The guest's summary isn't used here, since it lacks what the user said before.
  await send(gateway, "Bob owes me more", guestsChat)
  expect(sentMessages()).toMatch(
    /I am Zoe.*Ann owes me.*A guest wrote this.*I want shoes.*Which size.*Bob owes me/,
  )
  expect(sentMessages()).not.toContain("Zoe wants shoes")

  provider.play(tooLong, textReply("Ann and Bob owe money, a guest wants shoes"), textReply("Both"))
  await send(gateway, "Who does?", guestsChat)
  expect(sentMessages()).toMatch(/Ann and Bob owe.*Who does/)

  await guestSays("Size 38")
  expect(sentMessages()).toMatch(/Zoe wants shoes.*I want shoes.*Which size.*Size 38/)
  expect(sentMessages()).not.toMatch(/Ann|Bob|A guest wrote|Who does/)

  await send(gateway, "And now?", guestsChat)
  expect(sentMessages()).toMatch(/Ann and Bob owe.*Who does.*Both.*A guest wrote this.*Size 38.*And now/)
})
