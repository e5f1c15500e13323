import { chmodSync, statSync } from "node:fs"
import { join } from "node:path"
import type { AuthenticationState } from "baileys"
import { replaceFile } from "../../../core/files/write-file-atomic.ts"
import { homePath } from "../../../core/paths.ts"
import { LoginRefused } from "../channel.ts"

/**
 * The login that the application's window has left in a folder. A new login puts another folder in its place, with
 * keys that the client of the old one must not mix up with its own: it then writes nothing any more.
 */
export async function openLogin(accountId: string) {
  const { BufferJSON, useMultiFileAuthState } = await import("baileys")
  const folder = homePath("credentials", "whatsapp", accountId)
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
  /** A login that was cut in the middle of a write would be lost: the package writes over the old file. */
  const save = () => {
    const text = JSON.stringify(creds, BufferJSON.replacer)
    if (isSame()) replaceFile(join(folder, "creds.json"), text, { mode: 0o600, mayReplace: isSame })
  }
  return { auth, save, me: state.creds.me }
}

/** The number alone won't do: that of a folder which is gone is given to the next one. */
function identityOf(folder: string): string | undefined {
  const found = statSync(folder, { throwIfNoEntry: false })
  return found && `${found.ino} ${found.birthtimeMs}`
}
