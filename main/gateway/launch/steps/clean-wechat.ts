import { cleanupDanglingWeChatState } from "../../../features/channels/config/clean-wechat-state.ts"
import type { MaintenanceStep } from "../types.ts"

export const cleanWeChatStep: MaintenanceStep = {
  timing: "wechatStateCleanupMs",
  run: cleanupDanglingWeChatState,
  onFailure: { warn: "Failed to clean dangling WeChat plugin state before launch:" },
}
