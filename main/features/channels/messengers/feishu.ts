import { findFeishuTargets } from "../targets/feishu.ts"
import { allowFromConverter, toOpenAccount } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const feishu: Messenger = {
  id: "feishu",
  credential: { key: "appId", secret: "appSecret" },
  findTargets: findFeishuTargets,
  toAccount: toOpenAccount,
  toForm: allowFromConverter.toForm,
}
