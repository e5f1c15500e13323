/*
 * Fetches the settings for a WeChat login, accepting several spellings of some fields, and throws
 * if the app ID, redirect URI or state is missing.
 */
import type { WechatLogin } from "../../../../common/wechat-frame.ts"
import { payloadOf, publicPlatformRequest, textIn } from "../public-request.ts"

const usualSeconds = 300

/** Starts a login by WeChat. Its QR code is valid for `seconds`. */
export async function fetchWechatLogin(): Promise<{ login: WechatLogin; seconds: number }> {
  const config = payloadOf(await publicPlatformRequest("/ai/auth/weixin/website/loginConfig"))
  const login = {
    appid: textIn(config.appid) || textIn(config.appId),
    redirectUri: textIn(config.redirectUri) || textIn(config.redirect_uri),
    state: textIn(config.state),
    scope: textIn(config.scope) || "snsapi_login",
  }
  if (!login.appid || !login.redirectUri || !login.state) throw new Error("微信登录配置响应不完整")
  const { expireSeconds, expiresIn, ttl } = config
  // The first positive, finite number wins. Undefined becomes NaN and null becomes 0, so both are
  // skipped: a `ttl` of "60" alone gives 60.
  const seconds = [expireSeconds, expiresIn, ttl].map(Number).find(value => value > 0 && value < Infinity)
  return { login, seconds: seconds ?? usualSeconds }
}
