import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { proxyAwareFetch } from "../../../network/proxy-aware-fetch.ts"

/** Without fields when Feishu doesn't answer or refuses: an app may have the right to one thing and not to another. */
export type AskFeishu = (path: string) => Promise<JsonObject>

export interface Login {
  appId: string
  appSecret: string
}

/** Nothing when Feishu refuses the credentials. Fails when it can't be reached. */
export async function signInToFeishu(
  address: string,
  { appId, appSecret }: Login,
): Promise<AskFeishu | undefined> {
  const request = async (path: string, init: RequestInit): Promise<JsonObject> => {
    const response = await proxyAwareFetch(`${address}/open-apis/${path}`, init)
    const answer = fieldsOf(await response.json())
    return response.ok && answer.code === 0 ? answer : {}
  }
  const answer = await request("auth/v3/tenant_access_token/internal", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ app_id: appId, app_secret: appSecret }),
  })
  const token = trimmedText(answer.tenant_access_token)
  if (!token) return undefined
  const headers = { Authorization: `Bearer ${token}` }
  return path => request(path, { headers }).catch(() => ({}))
}
