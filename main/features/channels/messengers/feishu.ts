import { findFeishuTargets } from "../targets/feishu.ts"
import { openToAll, toolUsers } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

export const feishu: Messenger = {
  id: "feishu",
  credential: { key: "appId", secret: "appSecret" },
  findTargets: findFeishuTargets,
  toAccount: openToAll,
  toForm: toolUsers.toForm,
}
