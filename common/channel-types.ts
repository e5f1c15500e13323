/** The gateway has a name of its own for this messaging channel. */
export const toChannelType = (gatewayChannelId: string) =>
  gatewayChannelId === "brantlix-weixin" ? "wechat" : gatewayChannelId

export const toGatewayChannelId = (channelType: string) =>
  channelType === "wechat" ? "brantlix-weixin" : channelType
