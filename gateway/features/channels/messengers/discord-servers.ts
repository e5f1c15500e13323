import { objectOrEmpty } from "../../../config/read-fields.ts"
import { idsIn } from "../account-settings.ts"

type Settings = Readonly<Record<string, unknown>>

/**
 * Who may write to the bot in a server or channel: the listed users and the members with a listed role, or everybody
 * there if there are no lists.
 */
export type Limits = { users?: string[]; roles?: string[]; requireMention: boolean }

export const serversIn = ({ guilds }: Settings) => Object.keys(objectOrEmpty(guilds))

/** Restrictions that aren't supported here. An entry with one of them admits nobody, rather than everybody. */
const unsupportedLimits = ["tools", "toolsBySender"]

const isClosed = (entry: Settings) =>
  entry.enabled === false ||
  entry.allow === false ||
  unsupportedLimits.some(field => entry[field] !== undefined)

/** Returns the limits of a whole server, or undefined if the bot has to ignore it. */
export function limitsOfServer({ guilds }: Settings, serverId: string): Limits | undefined {
  const servers = objectOrEmpty(guilds)
  const server = objectOrEmpty(servers[serverId])
  return Object.hasOwn(servers, serverId) && !isClosed(server) ? limitsIn(server) : undefined
}

/**
 * Returns the limits of a channel, or undefined if the bot has to ignore it. A thread counts as the channel around it:
 * `ids` has its own id first, and then that of the channel.
 */
export function limitsOfChannel(settings: Settings, serverId: string, ids: string[]): Limits | undefined {
  const ofServer = limitsOfServer(settings, serverId)
  const { channels } = objectOrEmpty(objectOrEmpty(settings.guilds)[serverId])
  if (!ofServer || channels === undefined) return ofServer
  const listed = [...ids, "*"].find(id => Object.hasOwn(objectOrEmpty(channels), id))
  const channel = objectOrEmpty(objectOrEmpty(channels)[listed ?? ""])
  if (listed === undefined || isClosed(channel)) return undefined
  const own = limitsIn(channel)
  const lists = own.users || own.roles ? own : ofServer
  return {
    ...lists,
    requireMention: "requireMention" in channel ? own.requireMention : ofServer.requireMention,
  }
}

const limitsIn = ({ users, roles, requireMention }: Settings): Limits => ({
  users: users === undefined ? undefined : idsIn(users),
  roles: roles === undefined ? undefined : idsIn(roles),
  requireMention: requireMention !== false,
})

export function admits({ users, roles }: Limits, userId: string, roleIds: string[]): boolean {
  if (!users && !roles) return true
  const isNamed = users?.some(id => id === userId || id === "*") ?? false
  return isNamed || (roles?.some(id => roleIds.includes(id)) ?? false)
}
