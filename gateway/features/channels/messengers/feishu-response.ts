import { foreignResponse, secretRefused } from "../channel.ts"

type FeishuResponse = { code?: number; msg?: string }

/** The service has understood a request, and rejected it. */
export class Refused extends Error {}

/**
 * Resolves with the response to a request. Rejects if it contains an error code, which the service also sends with
 * status 200.
 */
export async function responseOf<T extends FeishuResponse>(request: Promise<T>): Promise<T> {
  const response = await request.catch(fail)
  if (response.code) throw new Refused(`Feishu: ${response.msg} (${response.code})`)
  return response
}

function fail(error: { message: string; code?: string; response?: { data?: FeishuResponse } }): never {
  // The package's error if the service gives the app no token.
  if (/^failed to get \w+, code: \d/.test(error.message)) throw secretRefused("Feishu")
  if (/^failed to get \w+, code: unknown/.test(error.message)) throw foreignResponse("Feishu")
  const { code, msg } = error.response?.data ?? {}
  if (msg) throw new Refused(`Feishu: ${msg} (${code})`)
  throw new Error(`Feishu can't be reached: ${error.message}`)
}
