/*
 * Asks the platform once how far a WeChat login has got and turns the response into a state.
 * Failed requests and rejected logins throw instead. `fetchWechatResult` makes the request, while
 * `readWechatResult` depends on the response alone and can be tested without a host.
 */
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { isYes } from "../../platform-request.ts"
import { apiKeyIn, messageIn, payloadOf, reasonOf } from "../public-request.ts"

type WechatResult =
  | { kind: "waiting" }
  /** The WeChat user has to link a phone first. */
  | { kind: "bind"; wechatUser: JsonObject }
  | { kind: "unbound"; message: string }
  | { kind: "signed-in"; response: JsonObject }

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

export function readWechatResult(response: JsonObject): WechatResult {
  const payload = payloadOf(response)
  const code = String(payload.code ?? response.code ?? "")
  // Comes before the check for waiting, which would otherwise swallow a 601 that asks for a phone.
  if (code === "601" && payload.status === "PHONE_BIND_REQUIRED") return { kind: "bind", wechatUser: payload }
  const ownCode = String(response.code ?? "")
  if (ownCode === "601" || ownCode === "") return { kind: "waiting" }
  if (isYes(payload.bindRequired))
    return { kind: "unbound", message: messageIn(response) || "微信未绑定系统账号" }
  // A key counts whatever the code is, so this comes before the check for 200.
  if (apiKeyIn(response)) return { kind: "signed-in", response }
  if (ownCode !== "200") throw new Error(messageIn(response) || "微信登录失败")
  return { kind: "waiting" }
}
