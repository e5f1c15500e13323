import { findWecomTargets } from "../targets/wecom.ts"
import { allowFromConverter, toOpenAccount } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const wecom: Messenger = {
  id: "wecom",
  credential: { key: "botId", secret: "secret" },
  findTargets: findWecomTargets,
  chatsFirst: true,
  toAccount: toOpenAccount,
  toForm: allowFromConverter.toForm,
}
