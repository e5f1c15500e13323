import { objectOrEmpty } from "../config/read-fields.ts"
import { idsIn } from "../features/channels/account-settings.ts"
import { type DirectoryRequest, listFromConfig } from "./directory.ts"

const isId = (text: string) => /^\d+$/.test(text)

const partsOf = (value: unknown) => Object.values(objectOrEmpty(value)).map(objectOrEmpty)

export const listDiscordDirectoryPeersFromConfig = async (request: DirectoryRequest) =>
  listFromConfig("discord", request, "user", ({ allowFrom, guilds }) => {
    const servers = partsOf(guilds)
    const places = [...servers, ...servers.flatMap(({ channels }) => partsOf(channels))]
    const users = [allowFrom, ...places.map(place => place.users)].flatMap(idsIn)
    return users.filter(isId).map(id => `user:${id}`)
  })

export const listDiscordDirectoryGroupsFromConfig = async (request: DirectoryRequest) =>
  listFromConfig("discord", request, "channel", ({ guilds }) => {
    const channels = partsOf(guilds).flatMap(server => Object.keys(objectOrEmpty(server.channels)))
    return channels.filter(isId).map(id => `channel:${id}`)
  })

/** Returns the recipient in the form that reports need, or undefined if it is invalid. */
export const normalizeDiscordMessagingTarget = (id: string): string | undefined =>
  /^(user|channel):\d+$/.exec(id.trim())?.[0]
