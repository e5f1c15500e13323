import { accountHasError } from "../../../common/channel-liveness.ts"
import type { ChannelsStatus, RuntimeAccount } from "./channels-status.ts"
import { channelStatus } from "./status-rules.ts"

/**
 * Summarises a response of the gateway in one line for the log, such as "telegram:connected{default[c1r1l0p1e0]}". The
 * letters mean: connected, running, linked, probed, error. Leaves out what exceeds 12 channels, or 4 accounts of one.
 */
export function describeSnapshot({ accounts }: ChannelsStatus): string {
  const channels = [...accounts].slice(0, 12).map(([id, all]) => {
    const status = channelStatus(all, undefined, false)
    return `${id}:${status}{${all.slice(0, 4).map(describeAccount).join("|")}}`
  })
  return channels.join(", ") || "empty"
}

function describeAccount(account: RuntimeAccount): string {
  const { accountId, connected, running, linked, probe } = account
  const flags = {
    c: connected === true,
    r: running === true,
    l: linked === true,
    p: probe?.ok === true,
    e: accountHasError(account),
  }
  const written = Object.entries(flags).map(([letter, isSet]) => letter + Number(isSet))
  return `${typeof accountId === "string" ? accountId : "default"}[${written.join("")}]`
}
