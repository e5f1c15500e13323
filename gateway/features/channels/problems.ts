import { currentConfig } from "../../config/config.ts"
import { trimmedText } from "../../config/read-fields.ts"
import { policies } from "./access-policy.ts"
import { type AccountSettings, configuredAccounts } from "./account-settings.ts"
import type { Channel } from "./channel.ts"
import { channelName, findChannel } from "./channel-list.ts"

/**
 * Returns an account's credentials and the names of missing ones. For the default account, environment variables are
 * the fallback.
 */
export function loginOf(channel: Channel, { accountId, fields }: AccountSettings) {
  const found = Object.entries(channel.credentials).map(([field, variable]) => {
    const instead = accountId === "default" && variable ? process.env[variable] : undefined
    return [field, trimmedText(fields[field]) ?? trimmedText(instead)] as const
  })
  return {
    login: Object.fromEntries(found) as Record<string, string>,
    missing: found.flatMap(([field, value]) => (value ? [] : field)),
  }
}

export const noClient = (channelId: string) => `This gateway has no client for ${channelName(channelId)}`

/** Returns why an account can't work with its settings, or undefined. */
export function accountProblem(account: AccountSettings): string | undefined {
  const channel = findChannel(account.channelId)
  if (!channel) return noClient(account.channelId)
  if (/[/\\]|^\.{0,2}$/.test(account.accountId)) return `"${account.accountId}" can't be the id of an account`
  const { missing } = loginOf(channel, account)
  if (missing.length > 1) return `${missing.join(" and ")} are missing`
  return missing[0] && `${missing[0]} is missing`
}

/** Returns why nobody can write to an account, or undefined. It is connected all the same, and can send reports. */
export function policyProblem({ fields: { dmPolicy } }: AccountSettings): string | undefined {
  if (dmPolicy === undefined || policies.includes(String(dmPolicy))) return undefined
  return `Nobody is heard: dmPolicy must be ${policies.map(word => `"${word}"`).join(" or ")}, not "${dmPolicy}"`
}

/** Returns a line for each account with a problem, for the doctor. */
export const channelProblems = () =>
  configuredAccounts(currentConfig()).flatMap(account => {
    const problem = accountProblem(account) ?? policyProblem(account)
    return problem ? `${account.configPath}: ${problem}` : []
  })
