import { mkdirSync, renameSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { isFileName } from "../../../../core/files/is-file-name.ts"
import { getBrantlixHome } from "../../../../gateway/config/paths.ts"
import { swapFolder } from "../../../../gateway/plugins/install/swap-folder.ts"

/**
 * Returns the folder of new logins, beside those that the gateway uses. A new login replaces the account's earlier one
 * only when it is complete, so a cancelled one changes nothing.
 */
const newLoginsDir = () => join(getBrantlixHome(), "credentials", "whatsapp-login")

export function makeLoginFolder(accountId: string): string {
  if (!isFileName(accountId)) throw new Error(`"${accountId}" can't be an account's ID`)
  const folder = join(newLoginsDir(), accountId)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

export function replaceLogin(folder: string, accountId: string): void {
  const place = join(getBrantlixHome(), "credentials", "whatsapp", accountId)
  swapFolder(place, draft => renameSync(folder, draft))
}

/** Removes all new logins. Only one runs at a time, so any that are found here are left over. */
export const removeUnfinishedLogins = () =>
  rm(newLoginsDir(), { recursive: true, force: true, maxRetries: 3 })
