/**
 * The document in which WeChat's login script runs, on an origin of its own: there it can't reach the page. Nothing
 * listens at this address, the shell answers itself.
 */
export const wechatFrameOrigin = "https://tessro-wechat.localhost"

/** What the page tells the frame. The script loads at once, and draws its code when it knows the login. */
export interface WechatFrameOrder {
  script: string
  login?: WechatLogin
}

/** What WeChat has to know of a login. */
export interface WechatLogin {
  appid: string
  redirectUri: string
  state: string
  scope: string
}

/** What the frame tells the page. "left" means that the code has led on elsewhere: the user has probably confirmed. */
export type WechatFrameNews = "shown" | "failed" | "left"
