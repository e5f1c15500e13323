import { findWecomTargets } from "../targets/wecom.ts"
import { openToAll, toolUsers } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const wecom: Messenger = {
  id: "wecom",
  credential: { key: "botId", secret: "secret" },
  findTargets: findWecomTargets,
  chatsFirst: true,
  toAccount: openToAll,
  toForm: toolUsers.toForm,
}
