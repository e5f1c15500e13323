import { idsIn } from "../features/channels/settings.ts"
import { type DirectoryEntry, type DirectoryRequest, listFromConfig } from "./directory.ts"

const isId = (text: string) => /^-?\d+$/.test(text)

export const listTelegramDirectoryPeersFromConfig = async (request: DirectoryRequest) =>
  listFromConfig("telegram", request, "user", ({ allowFrom }) => idsIn(allowFrom).filter(isId))

/** The settings name none: groups are known from the chats in which the bot was spoken to. */
export const listTelegramDirectoryGroupsFromConfig = async (): Promise<DirectoryEntry[]> => []

/** As reports are addressed; nothing for what is no address. */
export const normalizeTelegramMessagingTarget = (id: string): string | undefined =>
  isId(id.trim()) ? id.trim() : undefined
