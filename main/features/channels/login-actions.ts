import { channelEventName } from "../../../common/channel-types.ts"
import type { HostService } from "../../../common/host-api.ts"
import { forwardToRenderer } from "../../core/host-api/page-events.ts"
import { trimmedText } from "../../core/text-of.ts"
import type { RefreshableGateway } from "../../providers/gateway-files/gateway-refresh.ts"
import { scheduleChannelApply } from "./apply-change.ts"
import { cleanupDanglingWeChatState } from "./config/clean-wechat-state.ts"
import { saveChannelConfig } from "./config/save-channel.ts"
import { ensureChannelPlugin } from "./ensure-plugin.ts"
import { createLogins } from "./login/index.ts"
import { requestedAccount, validateChannelAccountId } from "./requested-account.ts"

type LoginActions = Pick<HostService<"channels">, "startLogin" | "cancelLogin"> & { stop(): Promise<void> }

/**
 * Creates the actions for logins by QR code. To be called only once: a login continues until it is confirmed or
 * cancelled.
 */
export function createLoginActions(gateway: RefreshableGateway): LoginActions {
  const logins = createLogins({
    send: (channelType, step, payload) => forwardToRenderer(channelEventName(channelType, step), payload),
    async prepareWeChat() {
      ensureChannelPlugin("wechat")
      await cleanupDanglingWeChatState()
    },
    async saveWeChatAccount(accountId, agentId) {
      await saveChannelConfig({ channelType: "wechat", accountId, agentId }, { enabled: true })
      scheduleChannelApply(gateway, "wechat")
    },
  })
  return {
    async startLogin(payload) {
      const account = requestedAccount(payload)
      await validateChannelAccountId(account)
      await logins.start({ ...account, agentId: trimmedText(payload.agentId) })
      return { success: true }
    },
    async cancelLogin(payload) {
      await logins.cancel(requestedAccount(payload))
      return { success: true }
    },
    stop: () => logins.stop(),
  }
}
