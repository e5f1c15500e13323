import { expect, test } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { deleteChannelAccountConfig } from "./delete-channel.ts"
import { saveChannelConfig } from "./save-channel.ts"

const home = temporaryHome()
const file = ".brantlix/brantlix.json"

/** Changes that the page makes to a channel with the accounts "a", "b" and "c". None of them may affect "c". */
const changes: Record<string, (channelType: string) => Promise<void>> = {
  "one is added": channelType => saveChannelConfig({ channelType, accountId: "d" }, { allowedUsers: "7" }),
  "one is changed": channelType => saveChannelConfig({ channelType, accountId: "b" }, { allowedUsers: "7" }),
  "the default one is changed": channelType =>
    saveChannelConfig({ channelType, accountId: "a" }, { allowedUsers: "7" }),
  "the default one is deleted": channelType => deleteChannelAccountConfig(channelType, "a"),
}

const users = { allowFrom: [42] }
const lark = { domain: "lark" }
const bot = { appId: "1", appSecret: "s" }

/** `channel`, `a` and `c` are the fields before the change, `kept` those of "c" after it. */
const cases: [what: string, channelType: string, channel: object, a: object, c: object, kept: object][] = [
  ["whom all bots trust", "telegram", users, {}, {}, users],
  ["whom all but one trust", "telegram", users, { allowFrom: [1] }, {}, users],
  ["whom it alone trusts", "telegram", users, {}, { allowFrom: [3] }, { allowFrom: [3] }],
  ["that it doesn't trust whom the default account trusts", "telegram", users, users, {}, {}],
  ["where all are", "feishu", lark, {}, {}, lark],
  ["where only the default account is", "feishu", lark, lark, {}, {}],
  ["that it has no bot and no name", "feishu", { ...bot, name: "One" }, {}, {}, {}],
  ["the application's proxy", "telegram", { proxy: "http://proxy" }, {}, {}, {}],
]

test.each(
  cases.flatMap(([what, ...fields]) =>
    Object.keys(changes).map(change => [what, change, ...fields] as const),
  ),
)("%s stays as it was when %s", async (_, change, channelType, channel, a, c, kept) => {
  home.write(file, { channels: { [channelType]: { ...channel, accounts: { a, b: {}, c } } } })
  await changes[change]!(channelType)
  expect(home.readJson(file).channels[channelType].accounts.c).toEqual(kept)
})

test("an account that has its bot from the channel keeps it, and whom it trusts", async () => {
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

test("DingTalk's channel repeats the account that the gateway takes for the default one", async () => {
  home.write(file, { channels: { dingtalk: { accounts: { b: { clientId: "2", dmPolicy: "allowlist" } } } } })
  for (const accountId of ["b", "a"])
    await saveChannelConfig({ channelType: "dingtalk", accountId }, { clientSecret: "s" })
  expect(home.readJson(file).channels.dingtalk).not.toHaveProperty("dmPolicy")
})
