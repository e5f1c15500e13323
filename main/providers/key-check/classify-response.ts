import type { KeyCheck } from "../../../common/host/providers.ts"
import { isPlainObject } from "../../../common/plain-object.ts"

export interface ClassifiedResponse extends KeyCheck {
  /** Undefined if no response came. */
  status?: number
}

/** Phrases with which providers reject a key, in an error's text or with other separators in its code. */
const refusals = [
  "unauthorized",
  "forbidden",
  "access denied",
  "invalid api key",
  "api key invalid",
  "incorrect api key",
  "api key incorrect",
  "authentication failed",
  "auth failed",
  "invalid credential",
  "credential invalid",
  "invalid signature",
  "signature invalid",
  "invalid access token",
  "access token invalid",
  "invalid bearer token",
  "bearer token invalid",
  "access token expired",
]
const refusalCodes = [...refusals, "invalid token", "token invalid", "token expired"]
const otherLanguages = /鉴权失败|認証失敗|认证失败|無效密鑰|无效密钥|密钥无效|密鑰無效|憑證無效|凭证无效/

const refusalText = new RegExp(`\\b(?:${refusals.join("|")})\\b`, "i")
const refusalCode = new RegExp(`\\b(?:${refusalCodes.join("|").replaceAll(" ", "[_-]?")})\\b`, "i")

const isOk = (status: number) => status >= 200 && status < 300

/** Sets `authFailure` only if the provider rejects the key. One that reports a rate limit (429) has accepted it. */
export function classifyValidationResponse(httpStatus: number, body: unknown): ClassifiedResponse {
  const fields = isPlainObject(body) ? body : {}
  // LM Studio responds to an unknown path with status 200 and an error.
  const status = isOk(httpStatus) && fields.error ? 404 : httpStatus
  if (isOk(status) || status === 429) return { valid: true, status }
  const inner = isPlainObject(fields.error) ? fields.error : {}
  const said = [inner.message, fields.message].find(text => typeof text === "string" && text) as
    | string
    | undefined
  const code = inner.code ?? fields.code
  const refused = (error: string) => ({ valid: false, status, authFailure: true, error })

  if (status === 401 || status === 403) return refused(said ?? "Invalid API key")
  if (status === 400) {
    const isCode = typeof code === "string" && refusalCode.test(code)
    if (isCode) return refused(said ?? `Invalid API key (${code})`)
    if (said && (refusalText.test(said) || otherLanguages.test(said))) return refused(said)
  }
  return { valid: false, status, error: said ?? `API error: ${status}` }
}

const obstacles = { blocked: "This network is blocked", webPage: "A web page answered" }

/**
 * Returns what a web page in place of a JSON response means, or undefined if only its status counts. Known vendors send
 * none: it comes from the network, or from a firewall in front of the service. Any other server may well reject a key
 * with one.
 */
export function classifyPage(status: number, isFromVendor: boolean): ClassifiedResponse | undefined {
  if (!isOk(status) && !(status === 403 && isFromVendor)) return undefined
  const obstacle = isFromVendor ? "blocked" : "webPage"
  return { valid: false, status, error: obstacles[obstacle], obstacle }
}

const ofModel = /\b(model|deployment)(\b|_)|模型/i
const modelForbidden = /access (to )?(the |this )?model/i

/**
 * Classifies the response to a prompt for a model that doesn't exist: a provider that only rejects the model has
 * accepted the key.
 */
export function classifyProbeResponse(httpStatus: number, body: unknown): ClassifiedResponse {
  const result = classifyValidationResponse(httpStatus, body)
  const { status, authFailure, error = "" } = result
  if (status === 404 && !ofModel.test(JSON.stringify(body))) return { ...result, obstacle: "noService" }
  const isOfModel = authFailure ? modelForbidden.test(error) : status === 400 || status === 404
  return isOfModel ? { valid: true, status } : result
}
