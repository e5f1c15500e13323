/*
 * Answers the platform's sign-in requests from a table keyed by HTTP method and path. The outcome
 * is in the "code" field of the answer: 200 for success, 500 with a message for a rejected
 * password or code. The WeChat result stays at 601, "waiting for the scan", so that sign-in
 * remains pending however often it is asked.
 */
import type { PlatformHandlers } from "./platform-handlers.ts"

/** An image with the text "3 + 4 =". */
const captcha =
  "R0lGODlhUAAgAPEAAClKWv7+/qe0u3OIkyH5BAAAAAAALAAAAABQACAAAAKsjI+py+0Po5y02ouz3rz7D4biSJbmiabfMADugL6mALBCCwglrqsBDYPQepJhzWc4RnKUGlAloDGF0wgtGWwQe1GK1EWEVB/Dn5LhSqvBk6jNWv49WIfzIorX5TH2xPqvBXDwhOSileeE15BolsWgNyjHJ7gUtvjHtoCpdkFINnaIOGCJkGfaBdEyymIoQVnhOXKjNloE6uqIpLvL2+v7CxwsPExcbHyMnJxQAAA7"

/**
 * Shared by the password and the phone sign-in, so both lead to the same key.
 */
const signedIn = { code: 200, data: { apiKey: "sk-fake-platform-key" } }

/** Simulates the platform's sign-ins. The password "wrong" and the code "0000" are rejected. */
export const fakeSignIns: PlatformHandlers = {
  "GET /captchaImage": () => ({
    code: 200,
    captchaEnabled: true,
    img: captcha,
    uuid: crypto.randomUUID(),
  }),
  "POST /login": ({ body }) =>
    (body as { password: string }).password === "wrong"
      ? { code: 500, msg: "用户不存在/密码错误" }
      : signedIn,
  "POST /sendPhoneMessage": () => ({ code: 200, data: { uuid: crypto.randomUUID() } }),
  "POST /phoneLogin": ({ body }) =>
    (body as { code: string }).code === "0000" ? { code: 500, msg: "验证码错误" } : signedIn,
  "POST /ai/user/registerByPhone": () => ({ code: 200 }),
  "GET /ai/auth/weixin/website/loginConfig": () => ({
    code: 200,
    data: { appid: "wx-app", redirectUri: "https://platform.example/done", state: crypto.randomUUID() },
  }),
  "GET /ai/auth/weixin/website/loginResult": () => ({ code: 601, msg: "等待扫码" }),
}
