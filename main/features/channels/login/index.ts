import { isWeChatChannel } from "../../../../common/channel-types.ts"
import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"
import type { NotifyPage } from "./notify-page.ts"
import { createWechatLogins } from "./wechat/wechat-logins.ts"
import { WhatsAppLogin } from "./whatsapp/whatsapp-login.ts"

interface Options {
  send<Step extends keyof ChannelLoginPayloads>(
    channelType: string,
    step: Step,
    payload: ChannelLoginPayloads[Step],
  ): void
  /** Installs the plug-in that the gateway needs for WeChat, and removes what earlier logins have left. */
  prepareWeChat(): Promise<void>
  /** Adds a WeChat account to the gateway's configuration, and binds it to the agent. */
  saveWeChatAccount(accountId: string, agentId?: string): Promise<void>
}

interface LoginRequest {
  channelType: string
  accountId?: string
  agentId?: string
}

/** Manages the logins by QR code. They run in the background, and the page is notified by events. */
export function createLogins({ send, prepareWeChat, saveWeChatAccount }: Options) {
  const notifyPage =
    (channelType: string): NotifyPage =>
    (step, payload) =>
      send(channelType, step, payload)
  const whatsapp = new WhatsAppLogin({ notifyPage: notifyPage("whatsapp") })
  const wechat = createWechatLogins({
    notifyPage: notifyPage("wechat"),
    prepare: prepareWeChat,
    saveAccount: saveWeChatAccount,
  })
  return {
    async start({ channelType, accountId, agentId }: LoginRequest): Promise<void> {
      if (channelType === "whatsapp") whatsapp.start(accountId)
      else if (isWeChatChannel(channelType)) await wechat.start(accountId, agentId)
      else throw new Error(`Unsupported login channel: ${channelType}`)
    },
    async cancel({ channelType, accountId }: LoginRequest): Promise<void> {
      if (channelType === "whatsapp") await whatsapp.stop()
      if (isWeChatChannel(channelType)) wechat.cancel(accountId)
    },
    /** To be called before the application ends: nothing remains of a login that isn't complete. */
    stop: () => whatsapp.stop(),
  }
}
