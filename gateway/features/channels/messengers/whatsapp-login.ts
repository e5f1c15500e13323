import { chmodSync, statSync } from "node:fs"
import { join } from "node:path"
import type { AuthenticationState } from "baileys"
import { replaceFile } from "../../../core/files/replace-file.ts"
import { gatewayPath } from "../../../core/paths.ts"
import { LoginRefused } from "../channel.ts"

/**
 * Opens the login that the application has stored in a folder. A new login replaces that folder, and the client of the
 * old one must not mix its keys into it: from then on, it writes nothing.
 */
export async function openLogin(accountId: string) {
  const { BufferJSON, useMultiFileAuthState } = await import("baileys")
  const folder = gatewayPath("credentials", "whatsapp", accountId)
  const opened = identityOf(folder)
  const { state } = opened ? await useMultiFileAuthState(folder) : {}
  if (!state?.creds.me) throw new LoginRefused("WhatsApp is not linked. Scan the code on the channels page.")
  const isSame = () => identityOf(folder) === opened
  chmodSync(folder, 0o700)

  const { creds, keys } = state
  const auth: AuthenticationState = {
    creds,
    keys: { ...keys, set: async data => (isSame() ? keys.set(data) : undefined) },
  }
  /** Writes atomically. The package overwrites the old file, and an interrupted write would lose the login. */
  const save = () => {
    const text = JSON.stringify(creds, BufferJSON.replacer)
    if (isSame()) replaceFile(join(folder, "creds.json"), text, { mode: 0o600, mayReplace: isSame })
  }
  return { auth, save, me: state.creds.me }
}

/** Identifies a folder by inode and creation time, since the inode of a deleted folder is reused. */
function identityOf(folder: string): string | undefined {
  const found = statSync(folder, { throwIfNoEntry: false })
  return found && `${found.ino} ${found.birthtimeMs}`
}
