/*
 * Tests the search for recipients mostly through `listDeliveryTargets`, with session indexes,
 * configurations and gateway files written to a temporary home, and a local Feishu service. The
 * clock is moved by hand because results stay cached between calls. The last two tests call the
 * helpers for ids and account settings directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { startFeishu } from "../../../../gateway/testing/services/feishu.ts"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { getEffectiveChannelAccountConfig } from "./account-config.ts"
import { normalizeFeishuTarget } from "./feishu-target.ts"
import { listDeliveryTargets } from "./index.ts"

const home = temporaryHome()
const closing: (() => void)[] = []
// Only the date is faked. Real timers keep running, so file access and requests aren't held up.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }))
afterEach(() => {
  vi.useRealTimers()
  // `splice` empties the list as it returns it, so no service is closed again after the next test.
  for (const close of closing.splice(0)) close()
})

/** Advances the clock first, so that no earlier result is cached. */
async function search(channelType: string, accountId?: string, query?: string) {
  vi.setSystemTime(Date.now() + 60_000)
  const targets = await listDeliveryTargets({ channelType, accountId, query })
  return targets.map(({ label, kind }) => `${kind} ${label}`)
}

const writeSessions = (agent: string, sessions: object) =>
  home.write(`.brantlix/agents/${agent}/sessions/sessions.json`, sessions)
const configure = (channels: object) => home.write(".brantlix/brantlix.json", { channels })

test("known chats are read from both layouts of the session index, latest first", async () => {
  const delivery = (to: string, accountId?: string) => ({ channel: "dingtalk", accountId, to })
  // This index is keyed by session, while that of agent "b" holds a list. "cid7" has no chat type
  // and is a group because of its prefix.
  writeSessions("a", {
    one: { deliveryContext: delivery("042", "default"), displayName: "Ann", updatedAt: 1 },
    two: { lastChannel: "dingtalk", lastTo: "cid7", subject: "Family", updatedAt: 3 },
    three: { deliveryContext: delivery("043", "work"), origin: { label: "Bob" }, updatedAt: 2 },
    other: { channel: "telegram", lastTo: "7" },
  })
  // "042" is also known to the first agent and must be listed once. "044" has no time, so it comes
  // last, and its type "Group" is accepted despite the capital.
  writeSessions("b", {
    sessions: [
      { deliveryContext: delivery("042", "default"), displayName: "Ann again", updatedAt: 9 },
      { origin: { provider: "dingtalk", to: "044", chatType: "Group" } },
    ],
  })
  // One agent's broken index must not hide the chats of the others.
  home.write(".brantlix/agents/broken/sessions/sessions.json", "{")
  expect(await search("dingtalk")).toEqual([
    "group Family (cid7)",
    "user Bob (043)",
    "user Ann (042)",
    "group 044",
  ])
  // "cid7" and "044" name no account, so they are missing here too.
  expect(await search("dingtalk", "work")).toEqual(["user Bob (043)"])
  expect(await search("dingtalk", undefined, " ANN ")).toEqual(["user Ann (042)"])
})

test("the targets are cached for a minute", async () => {
  const ask = async () => (await listDeliveryTargets({ channelType: "wechat" })).length
  expect(await ask()).toBe(0)
  // The session uses another name for the channel than the search does. Both lead to the same
  // gateway id.
  writeSessions("a", { one: { channel: "brantlix-weixin", lastTo: "x" } })
  // An empty result is cached as well, so the new session isn't seen yet.
  expect(await ask()).toBe(0)
  // An entry expires at exactly 60,000 ms, not just after it.
  vi.setSystemTime(Date.now() + 60_000)
  expect(await ask()).toBe(1)
})

test("WeCom and QQ list the chats that the gateway has recorded", async () => {
  // The variable moves the sessions, but the records of WeCom and QQ are still read from
  // ".brantlix".
  vi.stubEnv("BRANTLIX_STATE_DIR", home.path("elsewhere"))
  home.write(".brantlix/wecom/reqid-map-default.json", { Ann: "1", " ": "2" })
  home.write(".brantlix/wecom/reqid-map-work.json", { wr7: "1" })
  home.write(".brantlix/secret.json", { secret: "1" })
  home.write("elsewhere/agents/a/sessions/sessions.json", {
    one: { channel: "wecom", lastTo: "wecom:wr7", displayName: "Family", chatType: "group" },
  })
  // "wr7" is in both sources. The session's entry comes first, so its name and kind are kept. The
  // blank key is dropped.
  expect(await search("wecom")).toEqual(["group Family (wecom:wr7)", "channel WeCom chat (wecom:Ann)"])
  // The session names no account, so only the entry from the account's file remains, with its
  // general name.
  expect(await search("wecom", "work")).toEqual(["channel WeCom chat (wecom:wr7)"])
  // The account is only compared with the names of files in the folder and never becomes part of a
  // path.
  expect(await search("wecom", "../../secret")).toEqual([])

  home.write(".brantlix/qqbot/data/known-users.json", [
    { accountId: "default", type: "c2c", openid: "A42", nickname: "Ann", lastSeenAt: 1 },
    { accountId: "work", type: "group", openid: "B43", groupOpenid: "C7", lastSeenAt: 2 },
    { accountId: "work", type: "c2c" },
  ])
  // The group was seen last, so it comes first. The third record has no id and is skipped.
  expect(await search("qqbot")).toEqual(["group C7 (qqbot:group:C7)", "user Ann (qqbot:c2c:A42)"])
  expect(await search("qqbot", "default")).toEqual(["user Ann (qqbot:c2c:A42)"])
})

test("Discord and Telegram list the configured users, named as in known chats", async () => {
  const ann = { channel: "telegram", lastTo: "42", displayName: "Ann", lastAccountId: "a" }
  writeSessions("a", { one: ann })
  // An id may also be a number, as for account "b".
  configure({
    telegram: { accounts: { a: { allowFrom: ["42"] }, b: { allowFrom: [43] } } },
    discord: { token: "t", guilds: { 100: { users: ["42"], channels: { 200: {} } } } },
  })
  expect(await search("telegram", "b")).toEqual(["user 43"])
  // The configuration has only the id "42". The name comes from the session when the two are
  // merged.
  expect(await search("telegram", "a")).toEqual(["user Ann (42)"])
  expect(await search("discord")).toEqual(["user user:42", "channel channel:200"])
})

test("Feishu lists the app's owner, its users and its groups", async () => {
  const feishu = await startFeishu()
  closing.push(feishu.close)
  for (const [name, value] of Object.entries(feishu.env)) vi.stubEnv(name, value)
  const allowFrom = ["*", "ou_9"]
  configure({ feishu: { ...feishu.account, allowFrom, groups: { oc_8: {} } } })
  // "*" stands for no single recipient, so it isn't expected here.
  const named = ["user user:ou_9", "group chat:oc_8"]
  expect(await search("feishu")).toEqual([
    ...named,
    "user App Owner (user:ou_1)",
    "user Ann (user:ou_42)",
    "group Family (chat:oc_7)",
  ])
  expect(await search("feishu", undefined, "fam")).toEqual(["group Family (chat:oc_7)"])
  // With a wrong secret, the configured recipients are all that is left.
  configure({ feishu: { ...feishu.account, appSecret: "wrong", allowFrom, groups: { oc_8: {} } } })
  expect(await search("feishu")).toEqual(named)
})

test("an account of Lark queries Lark's servers, even if the default account is Feishu's", async () => {
  const lark = await startFeishu({ isLarks: true })
  closing.push(lark.close)
  for (const [name, value] of Object.entries(lark.env)) vi.stubEnv(name, value)
  // Other recipients, such as the app's owner, may be in the list as well.
  const found = expect.arrayContaining(["user Ann (user:ou_42)", "group Family (chat:oc_7)"])
  configure({ feishu: lark.account })
  expect(await search("feishu", "default")).toEqual(found)
  const first = { appId: "cli_1", appSecret: "s", domain: "feishu" }
  // The channel's own fields repeat those of the default account. The second account's domain and
  // credentials must win over them.
  configure({ feishu: { ...first, accounts: { default: first, second: lark.account } } })
  expect(await search("feishu", "second")).toEqual(found)
})

test("Feishu's ids are converted into the gateway's format", () => {
  // Prefixes are removed step by step: "feishu:open_id:ou_1" becomes "open_id:ou_1", then
  // "user:ou_1". "a-b" has no known prefix and isn't made of letters and digits alone, so it is
  // refused, as is the number 7.
  const ids = ["*", " ", 7, "chat:x", "feishu:open_id:ou_1", "oc_1", "ou_1", "abc1", "a-b"]
  expect(ids.map(normalizeFeishuTarget)).toEqual([
    null,
    null,
    null,
    "chat:x",
    "user:ou_1",
    "chat:oc_1",
    "user:ou_1",
    "user:abc1",
    null,
  ])
})

test("an account's own fields override those of the channel", () => {
  const accounts = { default: { appId: "1" }, work: { appId: "2" } }
  const appId = (section: object, accountId?: string) =>
    getEffectiveChannelAccountConfig({ channels: { feishu: { accounts, ...section } } }, "feishu", accountId)
      .appId
  // Without an account id, the default account is meant. In the older layout the channel's "old"
  // beats that account's own "1".
  expect(appId({ appId: "old" })).toBe("old")
  expect(appId({ appId: "1" }, "work")).toBe("2")
  // In this case the channel's own fields are a copy of the other account's.
  expect(appId({ appId: "2", defaultAccount: "work" }, "default")).toBe("1")
})
