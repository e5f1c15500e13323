import type { PlatformResponse } from "../../../common/host/apiKey.ts"
import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { hostApi } from "../../core/host/host-api.ts"

/** Sends the platform a request that needs no key. Throws the platform's own message if it refuses. */
export async function publicPlatformRequest(path: string, body?: JsonObject): Promise<JsonObject> {
  const response = await hostApi.apiKey.publicAuth({
    path,
    method: body ? "POST" : "GET",
    headers: { isToken: "false" },
    ...(body && { body }),
  })
  const content = fieldsOf(response.body)
  if (response.success && [undefined, null, 200, "200"].includes(content.code as undefined)) return content
  throw new Error(reasonOf(response))
}

/** Returns the `data` of a response, or the response itself if it has none. */
export const payloadOf = (response: JsonObject): JsonObject =>
  response.data === undefined || response.data === null ? response : fieldsOf(response.data)

export const textIn = (value: unknown): string => (typeof value === "string" ? value.trim() : "")

export const apiKeyIn = (response: JsonObject): string =>
  textIn(response.apiKey) || textIn(fieldsOf(response.data).apiKey)

export const messageIn = ({ msg, message, error }: JsonObject): string =>
  textIn(msg) || textIn(message) || textIn(error)

export function reasonOf(response: PlatformResponse): string {
  const error = response.success ? "" : response.error
  const status = response.status ? ` (${response.status})` : ""
  return error || messageIn(fieldsOf(response.body)) || `请求失败${status}`
}
