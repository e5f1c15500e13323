/** What the gateway tells of one account, as far as signs of life go. */
export interface ChannelSigns {
  connected?: boolean
  linked?: boolean
  running?: boolean
  lastError?: string
  /** Epoch milliseconds. */
  lastInboundAt?: number
  lastOutboundAt?: number
  lastConnectedAt?: number
  probe?: { ok?: boolean }
}

export interface ChannelSummary {
  error?: string
  lastError?: string
}

const recently = 10 * 60 * 1000

/** Any of these texts says something. What comes from the gateway may be of another type. */
const saysSomething = (...texts: unknown[]) => texts.some(text => typeof text === "string" && text.trim())

export const accountHasError = (account: ChannelSigns) => saysSomething(account.lastError)

export const summaryHasError = (summary: ChannelSummary | undefined) =>
  saysSomething(summary?.error, summary?.lastError)

export function isAccountLive(account: ChannelSigns, now = Date.now()): boolean {
  const moments = [account.lastInboundAt, account.lastOutboundAt, account.lastConnectedAt]
  return (
    account.connected === true ||
    account.linked === true ||
    moments.some(moment => typeof moment === "number" && now - moment < recently) ||
    account.probe?.ok === true ||
    (account.running === true && !accountHasError(account))
  )
}
