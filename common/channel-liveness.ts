/** The fields of the gateway's report on an account that show whether its connection works. */
export interface AccountReport {
  connected?: boolean
  linked?: boolean
  running?: boolean
  lastError?: string
  /** Epoch milliseconds, like the next two. */
  lastInboundAt?: number
  lastOutboundAt?: number
  lastConnectedAt?: number
  probe?: { ok?: boolean }
}

export interface ChannelSummary {
  error?: string
  lastError?: string
}

const recentMs = 10 * 60 * 1000

/** Whether one of the values is a text that isn't blank. The gateway's fields can be of another type. */
const hasText = (...texts: unknown[]) => texts.some(text => typeof text === "string" && text.trim())

export const accountHasError = (account: AccountReport) => hasText(account.lastError)

export const summaryHasError = (summary: ChannelSummary | undefined) =>
  hasText(summary?.error, summary?.lastError)

export function isAccountLive(account: AccountReport, now = Date.now()): boolean {
  const moments = [account.lastInboundAt, account.lastOutboundAt, account.lastConnectedAt]
  return (
    account.connected === true ||
    account.linked === true ||
    moments.some(moment => typeof moment === "number" && now - moment < recentMs) ||
    account.probe?.ok === true ||
    (account.running === true && !accountHasError(account))
  )
}
