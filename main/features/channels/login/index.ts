import { isWeChatChannel } from "../../../../common/channel-types.ts"
import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"
import type { TellPage } from "./tell-page.ts"
import { createWechatLogins } from "./wechat/wechat-logins.ts"
import { WhatsAppLogin } from "./whatsapp/whatsapp-login.ts"

interface Options {
  send<Step extends keyof ChannelLoginPayloads>(
    channelType: string,
    step: Step,
    payload: ChannelLoginPayloads[Step],
  ): void
  /** Installs what the gateway needs for WeChat, and removes what is left of earlier logins. */
  prepareWeChat(): Promise<void>
  /** Sets a WeChat account up in the gateway's configuration, for this agent. */
  saveWeChatAccount(accountId: string, agentId?: string): Promise<void>
}

interface LoginRequest {
  channelType: string
  accountId?: string
  agentId?: string
}

/** The logins by QR code. Each goes on in the background, and the page follows it by events. */
export function createLogins({ send, prepareWeChat, saveWeChatAccount }: Options) {
  const tellPage =
    (channelType: string): TellPage =>
    (step, payload) =>
      send(channelType, step, payload)
  const whatsapp = new WhatsAppLogin({ tellPage: tellPage("whatsapp") })
  const wechat = createWechatLogins({
    tellPage: tellPage("wechat"),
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
    /** Before the application ends: nothing stays of a phone that is half linked. */
    stop: () => whatsapp.stop(),
  }
}
