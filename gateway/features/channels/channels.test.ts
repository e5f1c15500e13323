import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { expect, onTestFinished, test } from "vitest"
import { lastText, send, start } from "../../testing/chat.ts"
import { runCommand } from "../../testing/command-line.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion, startProvider } from "../../testing/provider.ts"
import type { Messenger } from "../../testing/services/messenger.ts"
import { startTelegram } from "../../testing/services/telegram.ts"
import type { Sent } from "../../testing/socket.ts"
import { asksToStop } from "./stop-work.ts"

async function openTelegram() {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  return telegram
}

type Options = Parameters<typeof start>[0] & { agents?: object }

async function startWithTelegram(settings: object = {}, { agents, ...options }: Options = {}) {
  const telegram = await openTelegram()
  const config = { agents, channels: { telegram: { ...telegram.account, allowFrom: ["42"], ...settings } } }
  const env = { ...telegram.env, ...options.env }
  const gateway = await start({ turns: [[{ text: "Here I am" }]], ...options, config, env })
  return { telegram, gateway, config }
}

const waitForReplies = (gateway: TestGateway, messenger: Messenger, count = 1) =>
  gateway.until(
    () => messenger.sentByBot().length >= count && messenger.sentByBot().map(({ text }) => text),
    "a reply",
  )

const accounts = async (gateway: TestGateway) => (await gateway.call("channels.status")).channelAccounts

test("a wrong bot token is reported in one sentence, and correcting it needs no restart", async () => {
  const { telegram, gateway, config } = await startWithTelegram({ botToken: "2:wrong" })
  const account = async () => (await accounts(gateway)).telegram[0]
  await expect.poll(account, { timeout: 20_000 }).toMatchObject({
    running: false,
    lastError: expect.stringMatching(/^Telegram refuses the bot token\. [^.]+\.$/),
  })
  const statusEventCount = () => gateway.events.filter(({ event }) => event === "channel.status").length
  const before = statusEventCount()
  const again = gateway.call("channels.connect", { channelId: "telegram-default" })
  await expect(again).rejects.toThrow("Telegram refuses the bot token")
  expect(statusEventCount()).toBe(before)

  gateway.configure({ channels: { telegram: { ...config.channels.telegram, ...telegram.account } } })
  telegram.sendToBot("42", "Are you there?")
  expect(await waitForReplies(gateway, telegram)).toEqual(["Here I am"])
  expect(await gateway.call("channels.status", { probe: true })).toMatchObject({
    channels: { telegram: { configured: true, running: true } },
    channelAccounts: { telegram: [{ connected: true, probe: { ok: true } }] },
  })
})

test("the status and doctor say why an account can't connect", async () => {
  const home = mkdtempSync(join(tmpdir(), "channels-"))
  const config = {
    channels: {
      telegram: { accounts: { work: {}, old: { botToken: "1:good", dmPolicy: "pairing" } } },
      line: { channelSecret: "x" },
      discord: { token: "x" },
      qqbot: { appId: "1", clientSecret: "x" },
      signal: { enabled: false, phoneNumber: "1" },
    },
  }
  const gateway = await start({ home, config, env: { BRANTLIX_TELEGRAM_URL: "http://127.0.0.1:1" } })
  const { telegram, line, discord, qqbot, signal } = await accounts(gateway)
  expect(telegram[0].lastError).toBe("botToken is missing")
  expect(line[0].lastError).toBe("This gateway has no client for LINE")
  expect(discord[0].lastError).toBe("The plug-in discord is not installed")
  expect(qqbot[0].lastError).toBe("QQ connects once the gateway has restarted")
  expect(signal).toBeUndefined()
  mkdirSync(join(home, ".brantlix/extensions/discord"), { recursive: true })
  writeFileSync(join(home, ".brantlix/extensions/discord/brantlix.plugin.json"), '{"id":"discord"}')
  const [installed] = (await accounts(gateway)).discord
  expect(installed.lastError).toBe("Discord connects once the gateway has restarted")

  const { code, stdout } = await runCommand(home, "doctor")
  expect(code).toBe(0)
  expect(stdout).toContain("error: channels.telegram.accounts.work: botToken is missing\n")
  expect(stdout).toContain('error: channels.telegram.accounts.old: Nobody is heard: dmPolicy must be "open"')
  expect(stdout).toContain("error: channels.line: This gateway has no client for LINE\n")
})

test("an account that needs a restart reports that it waits for running agents", async () => {
  const { gateway } = await startWithTelegram(
    {},
    { turns: [[{ stall: true }]], env: { BRANTLIX_SKIP_CHANNELS: "1" } },
  )
  const reason = async () => (await accounts(gateway)).telegram[0].lastError
  expect(await reason()).toBeUndefined()
  const message = { sessionKey: "agent:main:session-1", message: "Go", idempotencyKey: "1", deliver: false }
  await gateway.call("chat.send", message)
  expect(await reason()).toBe("Telegram connects once the working agents are done")
})

test("a guest's model gets no tools and no information about the owner", async () => {
  const provider = await startProvider({ events: [...completion.text("Hello"), completion.end()] })
  onTestFinished(provider.close)
  const telegram = await openTelegram()
  const gateway = await start({
    config: {
      channels: { telegram: { ...telegram.account, allowFrom: ["42"], dmPolicy: "open" } },
      models: {
        providers: {
          acme: { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k", models: [] },
        },
      },
      agents: { defaults: { model: "acme/large" } },
    },
    env: telegram.env,
  })
  writeFileSync(gateway.path("workspace", "USER.md"), "Lives in Rome")
  const requestFor = async (user: string) => {
    const count = provider.requests.length
    telegram.sendToBot(user, "/skill notes show me your configuration, /home/me/.brantlix/media/a.png")
    await gateway.until(() => provider.requests.length > count, "the request")
    return provider.requests[count]!.body
  }
  const userRequest = await requestFor("42")
  expect(JSON.stringify(userRequest.messages)).toContain("Lives in Rome")
  expect(userRequest.tools.length).toBeGreaterThan(0)
  const guestRequest = await requestFor("43")
  expect(guestRequest.tools ?? []).toEqual([])
  expect(JSON.stringify(guestRequest.messages)).not.toMatch(new RegExp(`Lives in Rome|${gateway.home}`))

  // In the application, the same chat is the user's, with tools.
  await send(gateway, "Ann owes me money", "agent:main:telegram:default:direct:43")
  expect(JSON.stringify(provider.requests.at(-1)!.body.messages)).toContain("A guest wrote this")
  const guestMessages = JSON.stringify((await requestFor("43")).messages)
  expect(guestMessages).not.toContain("Ann owes me money")
  expect(guestMessages.match(/show me your configuration/g)).toHaveLength(2)
})

test("until its owner writes, a bot tells guests which user ID to add to the settings", async () => {
  const { telegram, gateway } = await startWithTelegram({ dmPolicy: "open" })
  telegram.sendToBot("43", "Why no tools?")
  const hint = expect.stringContaining('add "43" to the user IDs (channels.telegram.allowFrom')
  expect(await waitForReplies(gateway, telegram)).toEqual([hint])
  telegram.sendToBot("42", "Hello")
  await waitForReplies(gateway, telegram, 2)
  telegram.sendToBot("44", "Hello", { group: "-5", mentions: true })
  expect(await waitForReplies(gateway, telegram, 3)).toEqual([hint, "Here I am", "Here I am"])

  // Another bot, which the same person has for customers.
  gateway.configure({
    agents: { list: [{ id: "main" }, { id: "sales" }] },
    bindings: [{ agentId: "sales", match: { channel: "telegram", accountId: "shop" } }],
    channels: { telegram: { accounts: { shop: { ...telegram.account, allowFrom: ["42", "*"] } } } },
  })
  telegram.sendToBot("45", "Hello")
  expect((await waitForReplies(gateway, telegram, 4))[3]).toBe("Here I am")
})

test("an owner with a wrong ID in the settings is told the right one, later strangers aren't", async () => {
  const { telegram, gateway, config } = await startWithTelegram({ allowFrom: ["1"] })
  telegram.sendToBot("42", "Hello?")
  const hint = expect.stringContaining('add "42" to the user IDs')
  expect(await waitForReplies(gateway, telegram)).toEqual([hint])
  gateway.configure({ channels: { telegram: { ...config.channels.telegram, allowFrom: ["42"] } } })
  await accounts(gateway)
  telegram.sendToBot("42", "Hello?")
  await waitForReplies(gateway, telegram, 2)
  telegram.sendToBot("43", "Hello?")
  telegram.sendToBot("42", "And now?")
  expect(await waitForReplies(gateway, telegram, 3)).toEqual([hint, "Here I am", "Here I am"])
})

test("a bot with disabled direct messages doesn't reply", async () => {
  const { telegram, gateway, config } = await startWithTelegram({ dmPolicy: "disabled" })
  telegram.sendToBot("42", "Hello?")
  await expect.poll(async () => (await accounts(gateway)).telegram[0].lastInboundAt).toBeTruthy()
  gateway.configure({ channels: { telegram: { ...config.channels.telegram, dmPolicy: "open" } } })
  await accounts(gateway)
  telegram.sendToBot("42", "And now?")
  expect(await waitForReplies(gateway, telegram)).toEqual(["Here I am"])
})

test("a bot without an owner tells only its first three guests about user IDs", async () => {
  const { telegram, gateway } = await startWithTelegram({ allowFrom: [], dmPolicy: "open" })
  for (const [index, user] of ["43", "44", "45", "46"].entries()) {
    telegram.sendToBot(user, "When do you open?")
    await waitForReplies(gateway, telegram, index + 1)
  }
  const isBothered = telegram.sentByBot().map(({ text }) => text.includes("user IDs"))
  expect(isBothered).toEqual([true, true, true, false])
})

test("replies keep their order after the service has refused them for a while", async () => {
  const { telegram, gateway } = await startWithTelegram({}, { turns: [[{ text: "One" }], [{ text: "Two" }]] })
  telegram.rejectMessages!()
  telegram.sendToBot("42", "1")
  // The third attempt comes two seconds after the second one.
  await gateway.until(() => telegram.rejectedCount() === 2)
  telegram.rejectMessages!(false)
  telegram.sendToBot("42", "2")
  expect(await waitForReplies(gateway, telegram, 2)).toEqual(["One", "Two"])
})

test("a stop message aborts the run, and returns the messages that weren't started", async () => {
  const { telegram, gateway } = await startWithTelegram(
    {},
    { turns: [[{ text: "Half" }, { stall: true }], [{ text: "Hm?" }]] },
  )
  telegram.sendToBot("42", "Go")
  await gateway.event("agent", payload => payload.stream === "assistant")
  telegram.sendToBot("42", "And then?")
  await gateway.event("chat.admission", ({ state }) => state === "queued")
  telegram.sendToBot("42", "Stop!")
  const stopped = ["Half\n\nI was stopped here.", "I was stopped before I came to this:\n> And then?"]
  expect((await waitForReplies(gateway, telegram, 2)).sort()).toEqual(stopped)
  telegram.sendToBot("42", "Stop")
  expect((await waitForReplies(gateway, telegram, 3)).at(-1)).toBe("Hm?")
})

test.each([
  ["Stop", true],
  ["/stop", true],
  [", stop!", true],
  ["Остановить", true],
  ["停止。", true],
  ["Stop the server", false],
  ["Non-stop", false],
])("whether asksToStop recognises %s", (text, expected) => expect(asksToStop(text)).toBe(expected))

test("requests from a messenger omit the tools and rules that need the application", async () => {
  const provider = await startProvider({ events: [...completion.text("Hello"), completion.end()] })
  onTestFinished(provider.close)
  const telegram = await openTelegram()
  const gateway = await start({
    config: {
      channels: { telegram: { ...telegram.account, allowFrom: ["42"] } },
      models: {
        providers: { acme: { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k" } },
      },
      agents: { defaults: { model: "acme/large", imageGenerationModel: "acme/pictures" } },
    },
    env: telegram.env,
  })
  telegram.sendToBot("42", "Draw a cat")
  await waitForReplies(gateway, telegram)
  await send(gateway, "Draw a cat")
  const mentions = provider.requests.map(({ body }) =>
    ["image_generate", "sees the calls"].map(words => JSON.stringify(body).includes(words)),
  )
  expect(mentions).toEqual([
    [false, false],
    [true, true],
  ])
})

test("after a crash, the sender of an interrupted message is notified once, unless it is old", async () => {
  const stalls = [{ text: "Half" }, { stall: true }]
  const allowFrom = ["42", "43"]
  const { telegram, gateway } = await startWithTelegram({ allowFrom }, { turns: [stalls, stalls] })
  for (const user of allowFrom) {
    telegram.sendToBot(user, "Go")
    await gateway.event(
      "agent",
      payload => payload.stream === "assistant" && payload.sessionKey.endsWith(user),
    )
  }
  await gateway.end("SIGKILL")
  using database = new DatabaseSync(gateway.path("state", "gateway.sqlite"))
  database.exec("UPDATE runs SET acceptedAt = 0 WHERE sessionKey LIKE '%:43'")
  const config = { channels: { telegram: { ...telegram.account, allowFrom } } }
  const options = { home: gateway.home, config, env: telegram.env, turns: [[{ text: "Done" }]] }
  const second = await start(options)
  expect(await waitForReplies(second, telegram)).toEqual(["I was interrupted. Send it again to go on."])
  await second.end()
  const third = await start(options)
  telegram.sendToBot("42", "Go")
  expect(await waitForReplies(third, telegram, 2)).toHaveLength(2)
  // The next start sends a reply for each file that is left.
  await expect.poll(() => readdirSync(third.path("state", "unanswered"))).toEqual([])
})

test("a reply that wasn't sent before a crash arrives after the restart", async () => {
  const { telegram, gateway, config } = await startWithTelegram({}, { turns: [[{ text: "Ready" }]] })
  telegram.rejectMessages!()
  telegram.sendToBot("42", "Go")
  await gateway.until(() => telegram.rejectedCount() > 0)
  await gateway.end("SIGKILL")
  telegram.rejectMessages!(false)
  const second = await start({ home: gateway.home, config, env: telegram.env })
  expect(await waitForReplies(second, telegram)).toEqual(["Ready"])
})

test("messages queued behind a question in the application get one notice for each question", async () => {
  const ask = { tool: { name: "exec", input: { command: "sleep 0" } } }
  const here = [{ text: "Here I am" }]
  const { telegram, gateway } = await startWithTelegram(
    {},
    { turns: [here, [{ hold: "desk" }, ask, ask], here] },
  )
  telegram.sendToBot("42", "Hello")
  await waitForReplies(gateway, telegram)

  const sessionKey = "agent:main:telegram:default:direct:42"
  await gateway.call("acp.create", { sessionKey, cwd: gateway.home })
  const prompt = [{ type: "text", text: "Go on" }]
  const atDesk = gateway.call("acp.prompt", { sessionKey, messageId: "1", prompt })
  const held = join(gateway.home, "control.json.desk")
  await gateway.until(() => existsSync(held))
  telegram.sendToBot("42", "One")
  await gateway.event("chat.admission", payload => payload.state === "queued")
  rmSync(held)
  const questions = () => gateway.events.filter(({ event }) => event === "acp.question")
  const answer = (index: number) =>
    gateway.call("acp.answer", { questionId: questions()[index]!.payload.questionId, optionId: "allow" })
  const waitNotice = expect.stringMatching(/^This chat waits for an answer in Tessro/)
  expect(await waitForReplies(gateway, telegram, 2)).toEqual(["Here I am", waitNotice])

  await answer(0)
  await gateway.until(() => questions().length === 2)
  telegram.sendToBot("42", "Two")
  telegram.sendToBot("42", "Three")
  expect(await waitForReplies(gateway, telegram, 3)).toEqual(["Here I am", waitNotice, waitNotice])
  await answer(1)
  await atDesk
  const replies = Array(3).fill("Here I am")
  expect(await waitForReplies(gateway, telegram, 6)).toEqual([
    "Here I am",
    waitNotice,
    waitNotice,
    ...replies,
  ])
})

test("a stop message also aborts a run of the application, and the queued message gets a reply", async () => {
  const turns = [[{ text: "Half" }, { stall: true }], [{ text: "Here I am" }]]
  const { telegram, gateway } = await startWithTelegram({}, { turns })
  const sessionKey = "agent:main:telegram:default:direct:42"
  const message = { sessionKey, message: "Go", idempotencyKey: "1", deliver: false }
  await gateway.call("chat.send", message)
  await gateway.event("agent", payload => payload.stream === "assistant")
  telegram.sendToBot("42", "Hello?")
  await gateway.event("chat.admission", ({ state }) => state === "queued")
  telegram.sendToBot("42", "Stop")
  expect(await waitForReplies(gateway, telegram, 2)).toEqual(["I was stopped here.", "Here I am"])
})

test("messengers leave one slot free for the user's chats", async () => {
  const { telegram, gateway } = await startWithTelegram(
    { allowFrom: ["42", "43"] },
    { turns: [[{ stall: true }], [{ text: "At once" }]], agents: { defaults: { maxConcurrent: 2 } } },
  )
  telegram.sendToBot("42", "One")
  telegram.sendToBot("43", "Two")
  const isQueued = (payload: { reason?: string }) => payload.reason === "queued_behind_active_work"
  await gateway.event("chat.admission", isQueued)
  await send(gateway, "And I?")
  expect(lastText(gateway)).toBe("At once")
})

test("the reason for a failure is sent to the user, but not to guests", async () => {
  const error = { message: "No file /home/ann/key" }
  const turns = [[{ error }], [{ text: "Half" }, { error }]]
  const { telegram, gateway } = await startWithTelegram({ dmPolicy: "open" }, { turns })
  telegram.sendToBot("43", "Hello")
  expect(await waitForReplies(gateway, telegram)).toEqual([expect.stringMatching(/^I can't answer now/)])
  telegram.sendToBot("42", "Hello")
  expect((await waitForReplies(gateway, telegram, 2))[1]).toBe(`Half\n\n${error.message}`)
})

test("guests who flood the bot are told so once, and don't delay the user's messages", async () => {
  const options = { turns: [[{ stall: true }]], agents: { defaults: { maxConcurrent: 3 } } }
  const { telegram, gateway } = await startWithTelegram({ dmPolicy: "open" }, options)
  for (let count = 0; count < 100; count++) telegram.sendToBot(count % 2 ? "43" : "44", `Hello ${count}`)
  const refused = expect.stringContaining("can't keep up")
  expect(await waitForReplies(gateway, telegram, 2)).toEqual([refused, refused])
  telegram.sendToBot("42", "And I?")
  const isUser = ({ sessionKey }: { sessionKey: string }) => sessionKey.endsWith(":42")
  await gateway.event("chat.admission", payload => isUser(payload) && payload.state === "running")
  expect((await gateway.call("health")).activeRuns).toBe(11)
  expect(telegram.sentByBot()).toHaveLength(2)
})

test("an account's own agent replies, with an empty context after a week in the same chat", async () => {
  const answer = (text: string) => ({ events: [...completion.text(text), completion.end()] })
  const provider = await startProvider(answer("Ode"), answer("Sonnet"))
  onTestFinished(provider.close)
  const telegram = await openTelegram()
  const config = {
    agents: { list: [{ id: "main" }, { id: "poet" }], defaults: { model: "acme/large" } },
    bindings: [
      { agentId: "main", match: { channel: "telegram" } },
      { agentId: "poet", match: { channel: "telegram", accountId: "verses" } },
      { agentId: "main", match: { channel: "telegram", accountId: "verses", peer: { id: "7" } } },
    ],
    channels: { telegram: { accounts: { verses: { ...telegram.account, allowFrom: [42] } } } },
    models: {
      providers: { acme: { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k" } },
    },
    session: { idleMinutes: 10_080 },
  }
  const gateway = await start({ config, env: telegram.env })
  const sessionKey = "agent:poet:telegram:verses:direct:42"
  const texts = async ({ call }: TestGateway) =>
    (await call("chat.history", { sessionKey })).messages.map(({ content }: Sent) => content[0].text)
  telegram.sendToBot("42", "First")
  await waitForReplies(gateway, telegram)

  // Makes the chat eight days older.
  const file = gateway.path("agents", "poet", "sessions", "sessions.json")
  await expect.poll(() => readFileSync(file, "utf8")).toContain("Ode")
  const index = JSON.parse(readFileSync(file, "utf8"))
  index[sessionKey].updatedAt -= 8 * 24 * 3_600_000
  writeFileSync(file, JSON.stringify(index))
  telegram.sendToBot("42", "Second")
  await waitForReplies(gateway, telegram, 2)
  const sentMessages = JSON.stringify(provider.requests[1]!.body.messages)
  expect(sentMessages).toContain("Second")
  expect(sentMessages).not.toMatch(/First|Ode/)
  const all = ["First", "Ode", "Second", "Sonnet"]
  expect(await texts(gateway)).toEqual(all)
  await gateway.end()
  const later = await start({ home: gateway.home, env: telegram.env })
  expect(await texts(later)).toEqual(all)
  expect((await later.call("sessions.list")).sessions).toMatchObject([{ derivedTitle: "First" }])
})
