import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { createChannelsHostService } from "./channels-service.ts"
import { cleanupDanglingWeChatState } from "./config/clean-wechat-state.ts"
import { createLoginActions } from "./login-actions.ts"

let state = "running"
const gateway = {
  getStatus: () => ({ state }) as never,
  getDiagnostics: () => ({}) as never,
  debouncedReload: vi.fn(),
  debouncedRestart: vi.fn(),
  rpc: vi.fn(),
}
const host = createChannelsHostService(gateway)

const home = temporaryHome()
const configFile = ".brantlix/brantlix.json"
const config = () => home.readJson(configFile)
const write = (content: string | object) => home.write(configFile, content)

/** The values of two accounts of each messenger, as its form sends them. */
const forms: Record<string, [object, object]> = {
  telegram: [
    { botToken: "1:a", allowedUsers: "1" },
    { botToken: "2:b", allowedUsers: "2, 3" },
  ],
  discord: [
    { token: "a", guildId: "11", channelId: "", allowedUsers: "" },
    { token: "b", guildId: "12", channelId: "13", allowedUsers: "2" },
  ],
  whatsapp: [{ enabled: true }, { enabled: true }],
  wechat: [{ enabled: true }, { enabled: true }],
  dingtalk: [
    { clientId: "a", clientSecret: "s", allowedUsers: "" },
    { clientId: "b", clientSecret: "s" },
  ],
  feishu: [
    { appId: "a", appSecret: "s", allowedUsers: "ou_1" },
    { appId: "b", appSecret: "s" },
  ],
  wecom: [
    { botId: "a", secret: "s" },
    { botId: "b", secret: "s" },
  ],
  qqbot: [
    { appId: "a", clientSecret: "s" },
    { appId: "b", clientSecret: "s" },
  ],
}

test.each(Object.entries(forms))(
  "accounts of %s can be added, changed and deleted without leftovers",
  async (type, [one, two]) => {
    const id = type === "wechat" ? "brantlix-weixin" : type
    const accounts = () => Object.keys(config().channels[id].accounts).sort()
    const logIn = (accountId: string) => {
      home.write(`.brantlix/credentials/whatsapp/${accountId}/creds.json`, {})
      home.write(`.brantlix/brantlix-weixin/accounts/${accountId}.json`, {})
      home.write(".brantlix/brantlix-weixin/accounts.json", ["first", "second"])
    }
    const before = {
      agents: { list: [{ id: "main" }, { id: "research" }] },
      plugins: { allow: ["other"], entries: { other: { enabled: true } } },
    }
    write(before)
    logIn("first")
    await host.saveConfig({ channelType: type, accountId: "first", config: { ...one }, agentId: "research" })
    logIn("second")
    await host.saveConfig({ channelType: type, accountId: "second", config: { ...two } })
    expect(accounts()).toEqual(["first", "second"])

    const edited = config()
    edited.channels[id].allowFrom = ["77"]
    write(edited)
    const { values = {} } = await host.formValues({ channelType: type, accountId: "second" })
    await host.saveConfig({ channelType: type, accountId: "second", config: { ...values, name: "Second" } })
    expect(accounts()).toEqual(["first", "second"])

    await host.deleteConfig({ channelType: type, accountId: "first" })
    expect(accounts()).toEqual(["second"])
    expect(home.has(".brantlix/credentials/whatsapp/first")).toBe(type !== "whatsapp")
    expect(home.has(".brantlix/brantlix-weixin/accounts/first.json")).toBe(type !== "wechat")
    expect(JSON.stringify(config().bindings ?? [])).not.toContain("first")

    await host.deleteConfig({ channelType: type })
    expect(config()).toMatchObject(before)
    expect(config().channels).toEqual({})
    expect(config().bindings).toBeUndefined()
    expect(config().plugins).toEqual(before.plugins)
    expect(home.has(".brantlix/credentials/whatsapp")).toBe(type !== "whatsapp")
    expect(home.has(".brantlix/brantlix-weixin")).toBe(type !== "wechat")
  },
)

test("a bot can't be added as two accounts, and the error masks its token", async () => {
  const botToken = "123456789:AAF-secret-part"
  await host.saveConfig({ channelType: "telegram", config: { botToken } })
  const before = home.read(configFile)
  const again = host.saveConfig({
    channelType: "telegram",
    accountId: "second",
    config: { botToken: ` ${botToken}` },
  })
  await expect(again).rejects.toThrow(
    "The telegram bot (botToken: 1234*****************part) is already bound",
  )
  expect(home.read(configFile)).toBe(before)
})

test("an account's id can't be a path to other files", async () => {
  const accountId = "../.."
  const strange = { enabled: true, accounts: { [accountId]: {}, default: {} } }
  write({ channels: { whatsapp: strange, "brantlix-weixin": strange } })
  home.write(".brantlix/credentials/whatsapp/default/creds.json", {})
  const before = home.read(configFile)
  const logins = createLoginActions(gateway)
  for (const channelType of ["whatsapp", "wechat"]) {
    const account = { channelType, accountId }
    const refused = [
      () => host.saveConfig({ ...account, config: { enabled: true } }),
      () => host.bindingSave({ ...account, agentId: "main" }),
      () => host.bindingDelete(account),
      () => host.setDefaultAccount(account),
      () => logins.startLogin(account),
    ]
    for (const request of refused) await expect(request()).rejects.toThrow("Invalid accountId format")
    await logins.cancelLogin(account)
  }
  expect(home.read(configFile)).toBe(before)
  await host.deleteConfig({ channelType: "whatsapp", accountId })
  await host.deleteConfig({ channelType: "wechat", accountId })
  expect(home.has(".brantlix/credentials/whatsapp/default/creds.json")).toBe(true)
})

test("with a corrupt configuration, every change fails with an error that names the file", async () => {
  write('{ "channels": { "brant')
  home.write(".brantlix/brantlix-weixin/accounts.json", ["a"])
  home.write(".brantlix/credentials/whatsapp/default/creds.json", {})
  const requests = [
    () => host.saveConfig({ channelType: "telegram", config: { botToken: "1:a" } }),
    () => host.deleteConfig({ channelType: "whatsapp" }),
    () => host.deleteConfig({ channelType: "wechat", accountId: "a" }),
    cleanupDanglingWeChatState,
  ]
  for (const request of requests)
    await expect(request()).rejects.toThrow(`${home.path(configFile)} is damaged`)
  expect(home.read(configFile)).toBe('{ "channels": { "brant')
  expect(home.readJson(".brantlix/brantlix-weixin/accounts.json")).toEqual(["a"])
  expect(home.has(".brantlix/credentials/whatsapp/default/creds.json")).toBe(true)
})

test("the older layout becomes the default account, and the proxy stays with the channel", async () => {
  write({ channels: { telegram: { botToken: "1:a", allowFrom: [7], proxy: "http://proxy" } } })
  const { values } = await host.formValues({ channelType: "telegram" })
  expect(values).toEqual({ botToken: "1:a", allowedUsers: "7" })
  await host.saveConfig({
    channelType: "telegram",
    accountId: "b",
    config: { botToken: "2:b", allowedUsers: "8，9" },
  })
  const { telegram } = config().channels
  expect(telegram).toEqual({
    enabled: true,
    proxy: "http://proxy",
    botToken: "1:a",
    defaultAccount: "default",
    accounts: {
      default: { botToken: "1:a", allowFrom: [7] },
      b: { botToken: "2:b", allowFrom: ["8", "9"], enabled: true },
    },
  })
  await host.deleteConfig({ channelType: "telegram", accountId: "default" })
  expect(config().channels.telegram).toMatchObject({
    botToken: "2:b",
    defaultAccount: "b",
    proxy: "http://proxy",
  })
})

test("saving Discord's form keeps limits written by hand, until another server is chosen", async () => {
  const form = { token: "a", guildId: "1", channelId: "2" }
  await host.saveConfig({ channelType: "discord", config: form })
  const edited = config()
  const { accounts } = edited.channels.discord
  accounts.default.guilds[1].users = ["7"]
  accounts.default.guilds[3] = { channels: { 4: { allow: false, unknown: 1 } } }
  accounts.default.allowFrom = ["*"]
  write(edited)

  await host.saveConfig({ channelType: "discord", config: { ...form, token: "b", allowedUsers: "7" } })
  expect(config().channels.discord.accounts.default).toMatchObject({
    token: "b",
    guilds: { 1: { users: ["7"] }, 3: { channels: { 4: { enabled: false } } } },
    allowFrom: ["7", "*"],
  })
  expect(config().plugins.entries.discord.accounts).toEqual(config().channels.discord.accounts)
  const { values } = await host.formValues({ channelType: "discord" })
  expect(values).toEqual({ ...form, token: "b", allowedUsers: "7" })

  await host.saveConfig({ channelType: "discord", config: { ...values, guildId: "5", channelId: "" } })
  expect(config().channels.discord.accounts.default.guilds).toEqual({
    5: { users: ["*"], requireMention: true, channels: { "*": { requireMention: true } } },
  })
})

test("an account's agent changes only on request", async () => {
  const agents = { list: [{ id: "main" }, { id: "research" }, { id: "b" }] }
  const accounts = { default: { botToken: "1:a" }, a: { botToken: "2:b" } }
  write({
    agents,
    channels: { telegram: { accounts } },
    bindings: [{ agentId: "research", match: { channel: "telegram" } }],
  })
  const bound = () =>
    Object.fromEntries(
      (config().bindings ?? []).map((binding: { agentId: string; match: { accountId?: string } }) => [
        binding.match.accountId ?? "all",
        binding.agentId,
      ]),
    )
  const save = (accountId: string, botToken: string, agentId?: string) =>
    host.saveConfig({ channelType: "telegram", accountId, config: { botToken }, agentId })

  await save("default", "1:new")
  expect(bound()).toEqual({ all: "research" })
  await save("b", "3:c")
  expect(bound()).toEqual({ default: "research", a: "research", b: "b" })
  await host.bindingDelete({ channelType: "telegram", accountId: "default" })
  await save("default", "1:newer")
  expect(bound()).toEqual({ a: "research", b: "b" })
  expect(await save("a", "2:b", "main")).toEqual({ success: true, noChange: true })
  expect(bound()).toEqual({ a: "main", b: "b" })
  await expect(host.bindingSave({ channelType: "telegram", accountId: "a", agentId: "x" })).rejects.toThrow(
    'Agent "x" not found',
  )
})

test("a disabled channel stays disabled when one of its accounts is deleted", async () => {
  const accounts = { a: { clientId: "1", enabled: true }, b: { clientId: "2", enabled: true } }
  write({ channels: { dingtalk: { enabled: false, accounts } } })
  await host.deleteConfig({ channelType: "dingtalk", accountId: "a" })
  expect(config().channels.dingtalk).toEqual({ enabled: false, clientId: "2", accounts: { b: accounts.b } })
})

test("configuring a channel allows its own plug-in, and no other one", async () => {
  const save = (channelType: string, config: Record<string, unknown>) =>
    host.saveConfig({ channelType, config })
  write({ plugins: { allow: ["feishu"] } })
  await save("feishu", { appId: "a" })
  expect(config().plugins.allow).toEqual(["feishu-brantlix-plugin"])
  await save("dingtalk", { clientId: "a" })
  await save("whatsapp", { enabled: true })
  expect(config().plugins).toEqual({
    allow: ["feishu-brantlix-plugin", "dingtalk", "whatsapp"],
    entries: { "feishu-brantlix-plugin": { enabled: true }, whatsapp: { enabled: true } },
  })
  await host.setEnabled({ channelType: "whatsapp", enabled: false })
  await host.setEnabled({ channelType: "dingtalk", enabled: false })
  expect(config().plugins.entries.whatsapp).toEqual({ enabled: false })
  expect(config().channels).toMatchObject({ whatsapp: { enabled: true }, dingtalk: { enabled: false } })
})

test("each change restarts or reloads a running gateway, but doesn't start a stopped one", async () => {
  vi.clearAllMocks()
  await host.saveConfig({ channelType: "telegram", config: { botToken: "1:a" } })
  expect(gateway.debouncedRestart).toHaveBeenLastCalledWith(150)
  await host.deleteConfig({ channelType: "telegram" })
  expect(gateway.debouncedRestart).toHaveBeenLastCalledWith(undefined)
  await host.saveConfig({ channelType: "slack", config: { token: "a" } })
  expect(gateway.debouncedReload).toHaveBeenCalledExactlyOnceWith(150)
  state = "stopped"
  await host.setEnabled({ channelType: "slack", enabled: false })
  await host.bindingSave({ channelType: "slack", accountId: "default", agentId: "main" })
  state = "running"
  expect(gateway.debouncedRestart).toHaveBeenCalledTimes(2)
  expect(gateway.debouncedReload).toHaveBeenCalledOnce()
})
