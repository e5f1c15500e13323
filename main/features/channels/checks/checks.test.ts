import { afterEach, expect, test, vi } from "vitest"
import { startDiscord } from "../../../../gateway/testing/services/discord.ts"
import { startHttpService } from "../../../../gateway/testing/services/http-service.ts"
import { startTelegram } from "../../../../gateway/testing/services/telegram.ts"
import { checkDiscord } from "./discord.ts"
import { parseDoctorOutput } from "./parse-doctor-output.ts"
import { checkTelegram } from "./telegram.ts"

const running: { close(): void }[] = []
afterEach(() => {
  for (const service of running.splice(0)) service.close()
  vi.unstubAllEnvs()
})

async function use(service: { env: Record<string, string>; close(): void }) {
  running.push(service)
  for (const [name, value] of Object.entries(service.env)) vi.stubEnv(name, value)
}

test("checking a Discord bot validates its token, server and channel", async () => {
  await use(await startDiscord())
  const token = " good-token "
  expect(await checkDiscord({ token, guildId: "100", channelId: "200" })).toEqual({
    valid: true,
    errors: [],
    warnings: [],
    details: { botUsername: "helper", botId: "1", guildName: "Home", channelName: "general" },
  })
  const errorsOf = async (form: object) => (await checkDiscord({ token, ...form })).errors
  expect(await errorsOf({ token: "" })).toEqual(["Bot token is required"])
  for (const token of ["wrong", "good…token"]) {
    expect(await errorsOf({ token, guildId: "100" })).toEqual([
      "Invalid bot token. Please check and try again.",
    ])
  }
  expect(await errorsOf({ guildId: "101", channelId: "200" })).toEqual([
    'Cannot access guild (server) with ID "101". Make sure the bot has been invited to this server.',
    'Channel "general" does not belong to the specified guild. It belongs to a different server.',
  ])
  // An id must not change the path of the request.
  expect(await errorsOf({ channelId: "../users/@me" })).toEqual([
    'Cannot access channel with ID "../users/@me". Make sure the bot has permission to view this channel.',
  ])
})

test("a Discord user's token is rejected, but a server that can't be verified is only a warning", async () => {
  let isBot = false
  const service = await startHttpService(({ path }) => {
    if (path.endsWith("/users/@me")) return { username: "ann", bot: isBot }
    service.breakDown()
    return {}
  })
  await use({ env: { BRANTLIX_DISCORD_URL: service.url }, close: service.close })
  const form = { token: "t", guildId: "100" }
  expect(await checkDiscord(form)).toEqual({
    valid: false,
    errors: ["The provided token belongs to a user account, not a bot. Please use a bot token."],
    warnings: [],
  })
  isBot = true
  const { valid, warnings } = await checkDiscord(form)
  expect([valid, warnings]).toEqual([true, [expect.stringContaining("Could not verify guild ID: ")]])
})

test("checking a Telegram bot validates its token and the allowed users", async () => {
  await use(await startTelegram())
  const check = (botToken: string, allowedUsers = "42") => checkTelegram({ botToken, allowedUsers })
  expect(await check("1:good")).toMatchObject({ valid: true, details: { botUsername: "helper_bot" } })
  expect(await check("1:bad")).toMatchObject({ valid: false, errors: ["Unauthorized"] })
  expect(await check("1:good", " ")).toMatchObject({ errors: ["At least one allowed user ID is required"] })
  expect(await check("1:good", "42, @anna")).toMatchObject({
    errors: [expect.stringMatching(/by number, not as "@anna"/)],
  })
  expect(await check("1:good", "42，*")).toMatchObject({ valid: true })
  running.pop()!.close()
  expect((await check("1:good")).errors).toEqual([
    expect.stringContaining("Connection error: Telegram can't be reached"),
  ])
})

test("a captive portal's page is reported as a connection error, not as an invalid token", async () => {
  const { url, close } = await startHttpService(() => new Response("<html>Sign in</html>"))
  await use({ env: { BRANTLIX_DISCORD_URL: url, BRANTLIX_TELEGRAM_URL: url }, close })
  const results = [
    await checkDiscord({ token: "t" }),
    await checkTelegram({ botToken: "1", allowedUsers: "1" }),
  ]
  expect(results.flatMap(({ errors }) => errors)).toEqual([
    "Connection error when validating bot token: Discord can't be reached",
    "Connection error: Telegram can't be reached",
  ])
})

test("only the lines of the doctor's output that name the channel count", () => {
  const output = "error: channels.discord: token is missing\nWarning: Telegram is slow\n telegram\n"
  expect(parseDoctorOutput(output, "telegram")).toEqual({
    errors: [],
    warnings: ["Warning: Telegram is slow"],
  })
  expect(parseDoctorOutput(output, "discord")?.errors).toHaveLength(1)
  expect(parseDoctorOutput("telegram is fine", "telegram")).toBeUndefined()
})
