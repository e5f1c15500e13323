/*
 * Keeps the messengers and their accounts in memory and answers the channel and diagnostics
 * requests from them. An edit first waits in `work`, which may throw before anything has changed,
 * and then replaces the list through `change`. Credentials are kept apart in `stored`, from which
 * the form is filled. Linking a phone runs in the background and reports by events through
 * `window.sendHostEvent`, so the fake bridge must be loaded before a login starts.
 */
import { toDataURL } from "qrcode"
import type { ChannelAccountsView, ChannelAccountView, ChannelView } from "../../common/channel-accounts.ts"
import type { ChannelCheck } from "../../common/host/channels.ts"
import type { HostService } from "../../common/host-api.ts"
import { sleep } from "../core/sleep.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates messengers in every state. In the page's URL, "?channels=0" removes all of them, and "?health=degraded" or
 * "?health=unresponsive" sets the gateway's health. A token with "bad" in it is rejected, and an account with "stuck"
 * in its id can't be saved, bound or deleted. WhatsApp is linked 10 s after its code appears, and WeChat can't be
 * connected.
 */

const account = (accountId: string, agentId?: string, fields?: Partial<ChannelAccountView>) => ({
  accountId,
  name: accountId,
  configured: true,
  connected: true,
  running: true,
  linked: false,
  status: "connected" as const,
  isDefault: accountId === "default",
  agentId,
  ...fields,
})
/**
 * Meant to be spread over the defaults of `account`, so a failed account still counts as
 * configured and running.
 */
const failed = (lastError: string) => ({ status: "error" as const, connected: false, lastError })
/**
 * The first account becomes the default, so the list must not be empty: reading `accountId` of a
 * missing entry would throw.
 */
const channel = (channelType: string, status: ChannelView["status"], accounts: ChannelAccountView[]) => ({
  channelType,
  status,
  accounts,
  defaultAccountId: accounts[0]!.accountId,
})

let channels: ChannelView[] = [
  channel("discord", "error", [account("research", "research", failed("Discord refused the bot token."))]),
  channel("feishu", "degraded", [
    account("home", "home", { status: "degraded", statusReason: "channels_status_timeout" }),
  ]),
  channel("line", "error", [account("default", undefined, failed("This gateway has no client for LINE"))]),
  channel("telegram", "connected", [
    account("default", "main"),
    account("research", "research", { name: "Paper bot" }),
    account("stuck", undefined, failed("Telegram refused the bot token.")),
  ]),
  channel("wechat", "disconnected", [
    account("default", "main", { status: "disconnected", connected: false, running: false }),
  ]),
]
const count = urlOptions.get("channels")
// "2" leaves Discord and Feishu. "0" is a non-empty string, so it passes the check and empties the
// list.
if (count) channels = channels.slice(0, Number(count))

const health = urlOptions.get("health") as ChannelAccountsView["gatewayHealth"]["state"] | null
/**
 * With "degraded", the reason is "gateway_degraded" and four heartbeats are missed; without the
 * option, there are no reasons and no misses. The cast is needed because the built string is wider
 * than the type of the reasons.
 */
const gatewayHealth: ChannelAccountsView["gatewayHealth"] = {
  state: health ?? "healthy",
  reasons: health ? [`gateway_${health}` as "gateway_degraded"] : [],
  consecutiveHeartbeatMisses: health ? 4 : 0,
}

/**
 * The key is the messenger's type and the account's id, joined by a hyphen. `formValues` and
 * `saveConfig` build it in the same way.
 */
const stored = new Map<string, Record<string, string>>([
  [
    "telegram-default",
    { botToken: "7481029365:AAHk3sample-of-a-token", allowedUsers: "418205973, 560117284" },
  ],
])

/**
 * Callers await this before they touch any data, so a failed request leaves everything as it was.
 * A missing id passes.
 */
async function work({ accountId }: { accountId?: string }) {
  await sleep(300)
  if (accountId?.includes("stuck")) throw new Error("The disk is full.")
}

/** Changes the accounts of a messenger. Removes the messenger if it has none left. */
function change(channelType: string, next: (accounts: ChannelAccountView[]) => ChannelAccountView[]) {
  const known = channels.find(one => one.channelType === channelType)
  // A messenger that isn't in the list yet starts with no accounts, which is how saving the first
  // account adds it.
  const accounts = next(known?.accounts ?? [])
  channels = channels.filter(one => one !== known)
  // The messenger is built anew at the end of the list, as connected and with its first account as
  // the default. An empty result is left out, which also keeps `channel` from getting no accounts.
  if (accounts.length) channels = [...channels, channel(channelType, "connected", accounts)]
}

function checkOf(config: Record<string, unknown> = {}): ChannelCheck {
  // Takes the first of the four keys that is set, as missing ones turn into empty lists. If none
  // is set, the token is undefined, which becomes the text "undefined" and isn't rejected.
  const [token] = ["botToken", "token", "clientSecret", "secret"].flatMap(key => config[key] ?? [])
  if (String(token).includes("bad")) return { valid: false, errors: ["Invalid bot token"], warnings: [] }
  if (config.botToken)
    return { valid: true, errors: [], warnings: [], details: { botUsername: "oakline_bot" } }
  const warnings = ["No online validation available for this channel type."]
  return { valid: true, errors: [], warnings }
}

/**
 * The number of the latest login attempt. Raising it ends the earlier ones, as each attempt
 * compares its own number after waiting.
 */
let login = 0

async function linkPhone(accountId = "default") {
  const own = ++login
  await sleep(400)
  const raw = `https://example.com/link/${accountId}/${own}`
  const qr = await toDataURL(raw, { margin: 4, scale: 6 })
  // The attempt may have been cancelled or replaced while the code was drawn. If a second one
  // starts, `login` is 2 and the first, whose number is 1, stops here without sending its code.
  if (own !== login) return
  // The data URL has the form "data:image/png;base64,…", and only the part after the comma is
  // sent.
  window.sendHostEvent("channel:whatsapp-qr", { qr: qr.split(",")[1]!, raw })
  await sleep(10_000)
  // Checked again after the 10 s, so a cancelled login doesn't report success.
  if (own === login) window.sendHostEvent("channel:whatsapp-success", { accountId })
}

export const fakeChannels: Partial<HostService<"channels">> = {
  accounts: () => ({ success: true, channels, gatewayHealth }),
  formValues: ({ channelType, accountId }) => ({
    success: true,
    values: stored.get(`${channelType}-${accountId}`),
  }),
  validateCredentials: async ({ config }) => {
    await sleep(500)
    // `success` tells only that the check took place; whether the credentials were accepted is in
    // `valid`.
    return { success: true, ...checkOf(config) }
  },
  saveConfig: async ({ channelType, accountId = "default", agentId, config }) => {
    await work({ accountId })
    stored.set(`${channelType}-${accountId}`, config as Record<string, string>)
    change(channelType, accounts => {
      const known = accounts.find(one => one.accountId === accountId)
      // Starts from the defaults, so saving clears an earlier error and resets the name to the id.
      // The agent is kept unless a new one is given.
      const saved = account(accountId, agentId ?? known?.agentId)
      return known ? accounts.map(one => (one === known ? saved : one)) : [...accounts, saved]
    })
    return { success: true }
  },
  deleteConfig: async ({ channelType, accountId }) => {
    await work({ accountId })
    // Without an account id, the condition fails for every account, so all of them go and the
    // messenger with them.
    change(channelType, accounts => accounts.filter(one => accountId && one.accountId !== accountId))
    return { success: true }
  },
  bindingSave: async ({ channelType, accountId, agentId }) => {
    await work({ accountId })
    change(channelType, accounts =>
      accounts.map(one => (one.accountId === accountId ? { ...one, agentId } : one)),
    )
    return { success: true }
  },
  bindingDelete: async ({ channelType, accountId }) => {
    await work({ accountId })
    // Clears the agent but keeps the account, which is then bound to nobody.
    change(channelType, accounts =>
      accounts.map(one => (one.accountId === accountId ? { ...one, agentId: undefined } : one)),
    )
    return { success: true }
  },
  startLogin: async ({ channelType, accountId }) => {
    await sleep(300)
    if (channelType === "wechat") throw new Error("WeChat can't be connected in this version of Tessro.")
    // Not awaited on purpose: the request is answered at once, while the code and the success
    // follow as events.
    linkPhone(accountId)
    return { success: true }
  },
  cancelLogin: () => {
    // Makes the number of a running attempt outdated, so it stops at its next check. If none is
    // running, this has no effect.
    login++
    return { success: true }
  },
}

/**
 * Reads the same list and health as `accounts`, so both views agree. The list is looked up at each
 * call, because `change` replaces it.
 */
export const fakeDiagnostics: Partial<HostService<"diagnostics">> = {
  gatewaySnapshot: () => ({
    capturedAt: Date.now(),
    platform: "linux",
    gateway: { port: 18789, ...gatewayHealth },
    channels,
    tessroLogTail: "[2026-01-01T09:00:00.000Z] [WARN ] The gateway doesn't answer.",
    gatewayLogTail: "",
    gatewayErrLogTail: "",
  }),
}
