import { expect, test } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { deleteChannelAccountConfig } from "./delete-channel.ts"
import { saveChannelConfig } from "./save-channel.ts"

const home = temporaryHome()
const file = ".brantlix/brantlix.json"

/** Changes that the page makes to a channel with the accounts "a", "b" and "c". None of them may affect "c". */
const changes: Record<string, (channelType: string) => Promise<void>> = {
  "another one is added": channelType =>
    saveChannelConfig({ channelType, accountId: "d" }, { allowedUsers: "7" }),
  "another one is changed": channelType =>
    saveChannelConfig({ channelType, accountId: "b" }, { allowedUsers: "7" }),
  "the default one is changed": channelType =>
    saveChannelConfig({ channelType, accountId: "a" }, { allowedUsers: "7" }),
  "the default one is deleted": channelType => deleteChannelAccountConfig(channelType, "a"),
}

const users = { allowFrom: [42] }
const lark = { domain: "lark" }
const bot = { appId: "1", appSecret: "s" }

/** `channel`, `a` and `c` are the fields before the change, `kept` those of "c" after it. */
const cases: [what: string, channelType: string, channel: object, a: object, c: object, kept: object][] = [
  ["the users that all bots allow", "telegram", users, {}, {}, users],
  ["the users that all bots but one allow", "telegram", users, { allowFrom: [1] }, {}, users],
  ["the users that it alone allows", "telegram", users, {}, { allowFrom: [3] }, { allowFrom: [3] }],
  ["rejecting the default account's users", "telegram", users, users, {}, {}],
  ["the domain that all accounts have", "feishu", lark, {}, {}, lark],
  ["the usual domain beside an account of Lark", "feishu", lark, lark, {}, {}],
  ["having no bot and no name", "feishu", { ...bot, name: "One" }, {}, {}, {}],
  ["having no proxy", "telegram", { proxy: "http://proxy" }, {}, {}, {}],
]

test.each(
  cases.flatMap(([what, ...fields]) =>
    Object.keys(changes).map(change => [what, change, ...fields] as const),
  ),
)("an account keeps %s when %s", async (_, change, channelType, channel, a, c, kept) => {
  home.write(file, { channels: { [channelType]: { ...channel, accounts: { a, b: {}, c } } } })
  await changes[change]!(channelType)
  expect(home.readJson(file).channels[channelType].accounts.c).toEqual(kept)
})

test("changing one account keeps the bot and the allowed users that another has from the channel", async () => {
  const afterChange = async (channel: object, work: object, other: object) => {
    const accounts = { work, home: { botToken: "2", ...other } }
    home.write(file, {
      channels: { telegram: { botToken: "1", defaultAccount: "home", ...channel, accounts } },
    })
    await saveChannelConfig({ channelType: "telegram", accountId: "home" }, { botToken: "3" })
    return home.readJson(file).channels.telegram.accounts.work
  }
  expect(await afterChange({}, users, {})).toEqual({ botToken: "1", ...users })
  expect(await afterChange(users, {}, {})).toEqual({ botToken: "1", ...users })
  expect(await afterChange(users, {}, users)).toEqual({ botToken: "1" })
})

test("DingTalk's channel repeats the fields of the account that is the gateway's default", async () => {
  home.write(file, { channels: { dingtalk: { accounts: { b: { clientId: "2", dmPolicy: "allowlist" } } } } })
  for (const accountId of ["b", "a"])
    await saveChannelConfig({ channelType: "dingtalk", accountId }, { clientSecret: "s" })
  expect(home.readJson(file).channels.dingtalk).not.toHaveProperty("dmPolicy")
})
