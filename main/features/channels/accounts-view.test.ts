import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { ChannelAccountsView } from "../../../common/channel-accounts.ts"
import type { GatewayState } from "../../../common/gateway-status.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { buildChannelAccountsView } from "./accounts-view.ts"

const home = temporaryHome()
/** Advances by an hour before each test, so that the status that the last one cached has expired. */
let now = Date.now()
beforeEach(() => {
  now += 3_600_000
  vi.useFakeTimers({ toFake: ["Date"], now })
})
afterEach(() => void vi.useRealTimers())

const diagnostics = { consecutiveHeartbeatMisses: 0, consecutiveRpcFailures: 0 }

/** Returns the view of a gateway that gives this response. */
function openView(respond: () => object, state: GatewayState = "running") {
  const gatewayManager = {
    rpc: async () => respond(),
    getStatus: () => ({ state, port: 1 }),
    getDiagnostics: () => diagnostics,
  }
  return (options = {}) => buildChannelAccountsView({ gatewayManager }, options)
}

const summaryOf = ({ channels }: ChannelAccountsView) =>
  channels.map(({ channelType, status, statusReason = "", accounts }) => [
    channelType,
    status,
    statusReason,
    accounts.map(account => `${account.accountId}: ${account.status}`).join(", "),
  ])

const configure = (channels: object, rest = {}) =>
  home.write(".brantlix/brantlix.json", { channels, ...rest })

test("the configured accounts are combined with the status that the gateway reports", async () => {
  const bindings = [{ agentId: "main", match: { channel: "telegram", accountId: "b" } }]
  configure(
    {
      telegram: { defaultAccount: "b", accounts: { a: { botToken: "1" }, b: { botToken: "2" } } },
      "brantlix-weixin": { accounts: { me: {} } },
      whatsapp: { enabled: true },
      slack: { enabled: false, token: "off" },
    },
    { bindings },
  )
  const view = openView(() => ({
    channelAccounts: {
      telegram: [
        { accountId: "b", name: "Bot B", configured: true, connected: true },
        { accountId: "a", configured: true, lastError: "401: Unauthorized" },
        { accountId: "gone", configured: false, connected: true },
      ],
      "brantlix-weixin": [{ accountId: "me", configured: true, lastInboundAt: Date.now() - 5 * 60_000 }],
      line: [{ accountId: "x", configured: true }],
      slack: [{ accountId: "default", configured: false }],
    },
    channels: {},
  }))
  const found = await view()
  expect(summaryOf(found)).toEqual([
    ["line", "disconnected", "", "default: disconnected, x: disconnected"],
    ["telegram", "connected", "", "b: connected, a: error"],
    // A message from a short while ago makes the account connected, but not its channel.
    ["wechat", "disconnected", "", "me: connected"],
    ["whatsapp", "disconnected", "", "default: disconnected"],
  ])
  expect(found.channels[1]!.accounts).toMatchObject([
    { name: "Bot B", agentId: "main", isDefault: true, configured: true },
    { name: "a", lastError: "401: Unauthorized", statusReason: "runtime_error", isDefault: false },
  ])
})

test("the last status is used for two minutes after the gateway has stopped responding", async () => {
  configure({ telegram: { botToken: "1" } })
  let respond = () => ({
    channelAccounts: { telegram: [{ accountId: "default", configured: true, connected: true }] },
  })
  const view = openView(() => respond())
  const connected = [["telegram", "connected", "", "default: connected"]]
  expect(summaryOf(await view())).toEqual(connected)

  respond = () => {
    throw new Error("RPC timeout")
  }
  expect(summaryOf(await view())).toEqual(connected)
  // A channel that was deleted since doesn't come back from the cache.
  configure({})
  expect(summaryOf(await view())).toEqual([])
  configure({ telegram: { botToken: "1" } })
  vi.setSystemTime(Date.now() + 121_000)
  const timeout = "channels_status_timeout"
  expect(summaryOf(await view())).toEqual([["telegram", "degraded", timeout, "default: degraded"]])
  // The view of the configuration alone ignores the gateway's health.
  expect(summaryOf(await view({ skipRuntime: true }))).toEqual([
    ["telegram", "disconnected", "", "default: disconnected"],
  ])
})

test("without a running gateway, accounts are degraded unless they have an error of their own", async () => {
  configure({ telegram: { accounts: { a: { botToken: "1" }, b: { botToken: "2" } } } })
  const accounts = [
    { accountId: "a", connected: true },
    { accountId: "b", lastError: "wrong token" },
  ]
  const view = openView(() => ({ channelAccounts: { telegram: accounts.slice(0, 1) } }), "stopped")
  expect(summaryOf(await view())).toEqual([
    ["telegram", "degraded", "gateway_not_running", "a: degraded, b: degraded"],
  ])
  const failing = openView(() => ({ channelAccounts: { telegram: accounts } }), "stopped")
  expect(summaryOf(await failing())).toEqual([
    ["telegram", "degraded", "gateway_not_running", "a: degraded, b: error"],
  ])
})
