import { hostApi } from "../../../core/host/host-api.ts"
import { isYes } from "../../platform-request.ts"
import { apiKeyIn, type Fields, fieldsOf, messageIn, payloadOf, reasonOf } from "../public-request.ts"

type WechatResult =
  | { kind: "waiting" }
  /** The WeChat user has to link a phone first. */
  | { kind: "bind"; wechatUser: Fields }
  | { kind: "unbound"; message: string }
  | { kind: "signed-in"; answer: Fields }

/** Checks whether the user has confirmed the login on the phone. */
export async function fetchWechatResult(state: string): Promise<WechatResult> {
  const response = await hostApi.apiKey.publicAuth({
    path: `/ai/auth/weixin/website/loginResult?state=${encodeURIComponent(state)}`,
    method: "GET",
    headers: { isToken: "false" },
  })
  if (!response.success) throw new Error(reasonOf(response))
  if (!response.body) throw new Error("Failed to check WeChat login result")
  return readWechatResult(fieldsOf(response.body))
}

export function readWechatResult(answer: Fields): WechatResult {
  const payload = payloadOf(answer)
  const code = String(payload.code ?? answer.code ?? "")
  if (code === "601" && payload.status === "PHONE_BIND_REQUIRED") return { kind: "bind", wechatUser: payload }
  const ownCode = String(answer.code ?? "")
  if (ownCode === "601" || ownCode === "") return { kind: "waiting" }
  if (isYes(payload.bindRequired))
    return { kind: "unbound", message: messageIn(answer) || "微信未绑定系统账号" }
  if (apiKeyIn(answer)) return { kind: "signed-in", answer }
  if (ownCode !== "200") throw new Error(messageIn(answer) || "微信登录失败")
  return { kind: "waiting" }
}
