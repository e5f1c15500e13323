import { idsIn } from "../features/channels/account-settings.ts"
import { type DirectoryEntry, type DirectoryRequest, listFromConfig } from "./directory.ts"

const isId = (text: string) => /^-?\d+$/.test(text)

export const listTelegramDirectoryPeersFromConfig = async (request: DirectoryRequest) =>
  listFromConfig("telegram", request, "user", ({ allowFrom }) => idsIn(allowFrom).filter(isId))

/** Always empty: the settings name no groups. They are known from the chats in which somebody has addressed the bot. */
export const listTelegramDirectoryGroupsFromConfig = async (): Promise<DirectoryEntry[]> => []

/** Returns the recipient in the form that reports need, or undefined if it is invalid. */
export const normalizeTelegramMessagingTarget = (id: string): string | undefined =>
  isId(id.trim()) ? id.trim() : undefined
