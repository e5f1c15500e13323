import type { PlatformResponse } from "../../../common/host/apiKey.ts"
import { hostApi } from "../../core/host/host-api.ts"

export type Fields = Record<string, unknown>

/** Sends the platform a request that needs no key. Throws the platform's own message if it refuses. */
export async function publicPlatformRequest(path: string, body?: Fields): Promise<Fields> {
  const response = await hostApi.apiKey.publicAuth({
    path,
    method: body ? "POST" : "GET",
    headers: { isToken: "false" },
    ...(body && { body }),
  })
  const answered = fieldsOf(response.body)
  if (response.success && [undefined, null, 200, "200"].includes(answered.code as undefined)) return answered
  throw new Error(reasonOf(response))
}

/** Returns the `data` of a response, or the response itself if it has none. */
export const payloadOf = (answer: Fields): Fields =>
  answer.data === undefined || answer.data === null ? answer : fieldsOf(answer.data)

export const fieldsOf = (value: unknown): Fields =>
  typeof value === "object" && value !== null ? (value as Fields) : {}

export const textIn = (value: unknown): string => (typeof value === "string" ? value.trim() : "")

export const apiKeyIn = (answer: Fields): string =>
  textIn(answer.apiKey) || textIn(fieldsOf(answer.data).apiKey)

export const messageIn = ({ msg, message, error }: Fields): string =>
  textIn(msg) || textIn(message) || textIn(error)

export function reasonOf(answer: PlatformResponse): string {
  const error = answer.success ? "" : answer.error
  const status = answer.status ? ` (${answer.status})` : ""
  return error || messageIn(fieldsOf(answer.body)) || `请求失败${status}`
}
