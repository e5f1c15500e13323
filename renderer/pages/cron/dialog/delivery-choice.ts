import type { CronDelivery } from "../../../../common/host/cron.ts"
import { type DeliveryChannel, isDeliveryChannelSupported } from "../delivery-channels.ts"

/** Where a task's result goes, with defaults for what the user hasn't chosen. */
export interface DeliveryChoice {
  /** The channels that can be chosen. */
  options: DeliveryChannel[]
  channelType: string
  /** Undefined if the chosen channel isn't supported, or if there is none to choose. */
  channel?: DeliveryChannel
  accountId: string
}

export function resolveDelivery(delivery: CronDelivery, channels: DeliveryChannel[]): DeliveryChoice {
  const options = channels.filter(({ channelType }) => isDeliveryChannelSupported(channelType))
  const { channel: chosen = "" } = delivery
  if (isDeliveryChannelSupported(chosen) && !options.some(({ channelType }) => channelType === chosen)) {
    options.push({ channelType: chosen, defaultAccountId: "default", accounts: [] })
  }
  const channelType = chosen || (options[0]?.channelType ?? "")
  const channel = options.find(option => option.channelType === channelType)
  const [firstAccount] = channel?.accounts ?? []
  const accountId =
    delivery.accountId || (firstAccount ? channel?.defaultAccountId || firstAccount.accountId : "")
  return { options, channelType, channel, accountId }
}
