import { rm } from "node:fs/promises"
import { join } from "node:path"
import { isFileName } from "../../../core/files/is-file-name.ts"
import { logger } from "../../../core/logger.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../../gateway/config/paths.ts"
import type { Messenger } from "./messenger.ts"

export const whatsapp: Messenger = {
  id: "whatsapp",
  pluginEntry: "switch",
  toAccount: form => ({ enabled: true, ...form }),
  /** The application writes logins into the home folder, but there can be others in the gateway's state folder. */
  async removeLogins(accountId) {
    if (accountId !== undefined && !(accountId.trim() && isFileName(accountId))) return
    for (const root of new Set([getBrantlixHome(), getBrantlixStateDir()])) {
      const folder = join(root, "credentials", "whatsapp", accountId ?? "")
      await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(error =>
        logger.warn("Failed to delete WhatsApp credentials:", error),
      )
    }
  },
}
