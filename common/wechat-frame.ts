/**
 * The origin of the document in which WeChat's login script runs, so that the script can't access the page. Nothing
 * listens there: the shell intercepts the requests.
 */
export const wechatFrameOrigin = "https://tessro-wechat.localhost"

/** A message from the page to the frame. The script loads immediately, and the QR code is drawn once `login` is set. */
export interface WechatFrameCommand {
  script: string
  login?: WechatLogin
}

/** The parameters of WeChat's login script. */
export interface WechatLogin {
  appid: string
  redirectUri: string
  state: string
  scope: string
}

/**
 * A message from the frame to the page. "left" means that the frame has left the QR code: the user has probably
 * confirmed the login.
 */
export type WechatFrameEvent = "shown" | "failed" | "left"
