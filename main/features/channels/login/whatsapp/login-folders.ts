import { mkdirSync, renameSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { isFileName } from "../../../../core/files/is-file-name.ts"
import { getBrantlixHome } from "../../../../gateway/config/paths.ts"
import { swapFolder } from "../../../../gateway/plugins/install/swap-folder.ts"

/**
 * A new login comes about beside those that the gateway uses. It replaces the account's only when it is complete: one
 * that was cancelled has changed nothing.
 */
const freshLogins = () => join(getBrantlixHome(), "credentials", "whatsapp-login")

export function makeFreshLogin(accountId: string): string {
  if (!accountId || !isFileName(accountId)) throw new Error(`"${accountId}" can't be an account's ID`)
  const folder = join(freshLogins(), accountId)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

export function putFreshLoginInPlace(folder: string, accountId: string): void {
  const place = join(getBrantlixHome(), "credentials", "whatsapp", accountId)
  swapFolder(place, draft => renameSync(folder, draft))
}

/** There is one login at a time, so all of them are left over. */
export const removeFreshLogins = () => rm(freshLogins(), { recursive: true, force: true, maxRetries: 3 })
