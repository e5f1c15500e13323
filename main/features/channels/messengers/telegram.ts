import { checkTelegram, telegramGaps } from "../checks/telegram.ts"
import { findTelegramTargets } from "../targets/from-gateway.ts"
import { idsIn, textsIn } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const telegram: Messenger = {
  id: "telegram",
  credential: { key: "botToken", isSecret: true },
  check: checkTelegram,
  findGaps: telegramGaps,
  findTargets: findTelegramTargets,
  // The application sets the proxy, for all accounts.
  sharedFields: ["proxy"],
  toAccount({ allowedUsers, ...fields }) {
    const allowFrom = idsIn(allowedUsers)
    return allowFrom.length ? { ...fields, allowFrom } : fields
  },
  toForm({ allowFrom, proxy, ...account }) {
    const allowedUsers = idsIn(allowFrom).join(", ")
    return { ...textsIn(account), ...(allowedUsers && { allowedUsers }) }
  },
}
