import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import type { ChannelSummary } from "../../../common/channel-liveness.ts"
import { toChannelType, defaultAccountId as usualAccountId } from "../../../common/channel-types.ts"
import type { GatewayHealthReason } from "../../../common/gateway-health.ts"
import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { listChannelAccounts, listConfiguredChannels } from "../../gateway/config/channel-lists.ts"
import { buildAgentsSnapshot } from "../agents/agents-snapshot.ts"
import type { ChannelsStatus, RuntimeAccount } from "./channels-status.ts"
import { accountStatus, channelStatus } from "./status-rules.ts"

interface ReportState {
  /** Why the gateway's reports are unreliable at the moment. */
  degradedBy?: GatewayHealthReason
  /** Set if the gateway runs, but hasn't reported on the channels for a while. */
  isReportMissing: boolean
  /** Set if the report comes from the cache: an account that only the gateway knew may have been deleted since. */
  isCached: boolean
}

/** Combines the configuration with what the gateway reports. */
export function buildChannelViews(
  config: JsonObject,
  snapshot: ChannelsStatus | undefined,
  reportState: ReportState,
): ChannelView[] {
  const configured = listConfiguredChannels(config)
  const accountLists = listChannelAccounts(config)
  const { channelAccountOwners } = buildAgentsSnapshot(config)
  const ids = new Set([...configured, ...Object.keys(accountLists), ...(snapshot?.accounts.keys() ?? [])])

  const views = [...ids].flatMap(id => {
    const list = accountLists[id]
    const configuredIds = list?.accountIds ?? []
    const reported = snapshot?.accounts.get(id) ?? []
    const runtime = reportState.isCached
      ? reported.filter(({ accountId = "" }) => configuredIds.includes(accountId))
      : reported
    const isConfigured = list !== undefined || configured.includes(id)
    if (!isConfigured && !runtime.some(account => account.configured === true)) return []

    const defaultAccountId =
      list?.defaultAccountId ||
      snapshot?.defaultAccountIds.get(id) ||
      trimmedText(fieldsOf(fieldsOf(config.channels)[id]).defaultAccount) ||
      usualAccountId
    const accounts = accountIdsOf(configuredIds, runtime, defaultAccountId).map(accountId =>
      viewAccount(accountId, runtime.find(account => account.accountId === accountId) ?? {}, {
        isInConfig: configuredIds.includes(accountId),
        isDefault: accountId === defaultAccountId,
        agentId: channelAccountOwners[`${id}:${accountId}`],
        degradedBy: reportState.degradedBy,
      }),
    )
    return {
      channelType: toChannelType(id),
      defaultAccountId,
      ...judgeChannel(accounts, snapshot?.summaries.get(id), reportState),
      accounts,
    }
  })
  return views.sort((a, b) => a.channelType.localeCompare(b.channelType))
}

/** Returns the accounts from both sources, the default one first. */
function accountIdsOf(configuredIds: string[], runtime: RuntimeAccount[], defaultAccountId: string) {
  const added = runtime.flatMap(({ accountId, configured }) =>
    configured === true ? (trimmedText(accountId) ?? []) : [],
  )
  const others = new Set([...configuredIds, ...added])
  others.delete(defaultAccountId)
  return [defaultAccountId, ...[...others].sort((a, b) => a.localeCompare(b))]
}

interface AccountContext {
  isInConfig: boolean
  isDefault: boolean
  agentId?: string
  degradedBy?: GatewayHealthReason
}

function viewAccount(accountId: string, runtime: RuntimeAccount, context: AccountContext) {
  const { isInConfig, isDefault, agentId, degradedBy } = context
  const { name, lastError } = runtime
  const status = accountStatus(runtime, degradedBy !== undefined)
  const reasons: Partial<Record<typeof status, ChannelAccountView["statusReason"]>> = {
    degraded: degradedBy,
    error: "runtime_error",
  }
  return {
    accountId,
    name: trimmedText(name) ?? accountId,
    configured: isInConfig || runtime.configured === true,
    connected: runtime.connected === true,
    running: runtime.running === true,
    linked: runtime.linked === true,
    lastError: typeof lastError === "string" ? lastError : undefined,
    status,
    statusReason: reasons[status],
    isDefault,
    agentId,
  } satisfies ChannelAccountView
}

/**
 * Returns a channel's status, according to the flags of its accounts: recent messages and probes only count for the
 * accounts themselves. If the gateway is degraded, so is a channel without an error: that an account is connected was
 * reported earlier.
 */
function judgeChannel(
  accounts: ChannelAccountView[],
  summary: ChannelSummary | undefined,
  { degradedBy, isReportMissing }: ReportState,
): Pick<ChannelView, "status" | "statusReason"> {
  if (isReportMissing) return { status: "degraded", statusReason: "channels_status_timeout" }
  const status = channelStatus(accounts, summary, degradedBy !== undefined)
  return degradedBy && status !== "error" ? { status: "degraded", statusReason: degradedBy } : { status }
}
