import type { PlatformUserInfo } from "../../../common/host/apiKey.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { maskKnownSecrets } from "../../lumarix/mask-known-secrets.ts"
import { requestPlatformApi } from "../../lumarix/platform-api.ts"
import { platformErrorText, requestTimeout, sendForPage } from "./platform-response.ts"

export type KeyCheck =
  | { ok: true; info: PlatformUserInfo }
  /** `isRefused`: whether the platform rejected the key, and not only failed to check it. */
  | { ok: false; status: number; message: string; isRefused: boolean }

/** Checks a key with the platform, which returns the user it belongs to. */
export async function verifyPlatformApiKey(apiKey: string): Promise<KeyCheck> {
  const response = await sendForPage(() =>
    requestPlatformApi("/getInfo", { apiKey, signal: requestTimeout() }),
  )
  const { status } = response
  const body = fieldsOf(response.body)
  if (response.success && Number(body.code) === 200 && isPlainObject(body.user)) {
    return { ok: true, info: mapPlatformAccountInfo(body) }
  }
  const unknown = response.success ? "API key invalid" : `HTTP ${status}`
  const message = status ? platformErrorText(body, unknown) : (!response.success && response.error) || unknown
  // The platform's own code decides, not the HTTP status: a bare 403 can come from a firewall that rejects the
  // connection, not the key.
  const isRefused = [401, 403].includes(Number(body.code))
  return { ok: false, status, message: maskKnownSecrets(message, [apiKey]), isRefused }
}

function mapPlatformAccountInfo({ user, company, roles }: JsonObject): PlatformUserInfo {
  const { userId, userName, nickName, avatar, email, phonenumber: phone, dept } = fieldsOf(user)
  return {
    ...{ userId, userName, nickName, avatar, email, phone },
    dept: fieldsOf(dept).deptName,
    company: fieldsOf(company).name,
    roles: Array.isArray(roles) ? roles : [],
  } as PlatformUserInfo
}
