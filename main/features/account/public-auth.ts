import type { PlatformRequest, PlatformResponse } from "../../../common/host/apiKey.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { stringOrEmpty } from "../../core/text-of.ts"
import { platformSetting } from "../../lumarix/endpoints.ts"
import { maskKnownSecrets } from "../../lumarix/mask-known-secrets.ts"
import { joinPlatformUrl } from "../../lumarix/platform-api.ts"
import { sendToPlatform } from "../../lumarix/send-to-platform.ts"
import { parseBody, requestTimeout, sendForPage } from "./platform-response.ts"

const paths = new Set([
  "/captchaImage",
  "/sendPhoneMessage",
  "/login",
  "/phoneLogin",
  "/ai/user/registerByPhone",
  "/ai/auth/weixin/website/loginConfig",
  "/ai/auth/weixin/website/loginResult",
  "/ai/auth/weixin/website/bindPhone",
  "/loginGetQrcode",
  "/login/getQrcode",
  "/getLoginToken",
  "/login/getLoginToken",
])
const folders = ["/getLoginToken/", "/login/getLoginToken/"]

/**
 * Sends a request of the sign-in, without a key. A path that doesn't belong to the sign-in is refused with status 400.
 */
export async function requestPublicAuth(request: Partial<PlatformRequest>): Promise<PlatformResponse> {
  const { method, headers, body } = request
  const path = stringOrEmpty(request.path)
  if (!isPublicAuthPath(path)) return { success: false, status: 400, error: "Unsupported auth path" }
  const url = joinPlatformUrl(platformSetting("baseUrl"), "prod-api", path)
  const secrets = secretsOf(url, body)
  const send = () =>
    sendToPlatform(url, {
      method: stringOrEmpty(method).toUpperCase() || "GET",
      headers,
      body,
      signal: requestTimeout(),
    })
  return sendForPage(send, text => withoutSecrets(parseBody(text), secrets))
}

export function isPublicAuthPath(path: string): boolean {
  const [plain = ""] = (path.startsWith("/") ? path : `/${path}`).split("?")
  return paths.has(plain) || (folders.some(folder => plain.startsWith(folder)) && !hasDotSegment(plain))
}

/**
 * Whether a path has a "." or ".." segment, which could lead out of the allowed folder (path traversal), however its
 * dots and slashes are encoded.
 */
function hasDotSegment(path: string): boolean {
  const plain = path
    .replace(/[\t\r\n]/g, "")
    .replace(/%2e/gi, ".")
    .replace(/%2f|%5c|\\/gi, "/")
  return plain.split("/").some(part => part === "." || part === "..")
}

const secretFields = ["password", "code", "authTicket"]

function secretsOf(url: string, body: unknown): unknown[] {
  const state = URL.parse(url)?.searchParams.get("state")
  return [state, ...(isPlainObject(body) ? secretFields.map(field => body[field]) : [])]
}

/**
 * Removes secrets from the messages of a response, which the page shows. Its other fields are what the request was for.
 */
function withoutSecrets(body: unknown, secrets: unknown[]): unknown {
  if (typeof body === "string") return maskKnownSecrets(body, secrets)
  const isShown = (field: string) => ["msg", "message", "error"].includes(field)
  return JSON.parse(JSON.stringify(body), (field, value) =>
    isShown(field) && typeof value === "string" ? maskKnownSecrets(value, secrets) : value,
  )
}
