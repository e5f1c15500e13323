/** The gateway has a name of its own for this messaging channel. */
export const toChannelType = (gatewayChannelId: string) =>
  gatewayChannelId === "brantlix-weixin" ? "wechat" : gatewayChannelId
