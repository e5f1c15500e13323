import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { proxyAwareFetch } from "../../../network/proxy-aware-fetch.ts"

/**
 * Requests a path of Feishu's API. Returns {} if that fails: an app may have the permission for one request and not for
 * another.
 */
export type RequestFeishu = (path: string) => Promise<JsonObject>

export interface FeishuCredentials {
  appId: string
  appSecret: string
}

/** Returns undefined if Feishu rejects the credentials. Throws if Feishu can't be reached. */
export async function signInToFeishu(
  address: string,
  { appId, appSecret }: FeishuCredentials,
): Promise<RequestFeishu | undefined> {
  const request = async (path: string, init: RequestInit): Promise<JsonObject> => {
    const response = await proxyAwareFetch(`${address}/open-apis/${path}`, init)
    const body = fieldsOf(await response.json())
    return response.ok && body.code === 0 ? body : {}
  }
  const response = await request("auth/v3/tenant_access_token/internal", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ app_id: appId, app_secret: appSecret }),
  })
  const token = trimmedText(response.tenant_access_token)
  if (!token) return undefined
  const headers = { Authorization: `Bearer ${token}` }
  return path => request(path, { headers }).catch(() => ({}))
}
