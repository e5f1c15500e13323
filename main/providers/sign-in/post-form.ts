import { proxyAwareFetch } from "../../network/proxy-aware-fetch.ts"
import { connectionFailure } from "../connection-failure.ts"

interface FormRequest {
  fields: Record<string, string>
  signal: AbortSignal
  headers?: Record<string, string>
}

export async function postForm(
  url: string,
  { fields, signal, headers }: FormRequest,
): Promise<{ ok: boolean; status: number; statusText: string; text: string }> {
  try {
    const response = await proxyAwareFetch(url, {
      method: "POST",
      headers: {
        "Content-Type": "application/x-www-form-urlencoded",
        Accept: "application/json",
        ...headers,
      },
      body: new URLSearchParams(fields).toString(),
      signal,
    })
    const { ok, status, statusText } = response
    return { ok, status, statusText, text: await response.text() }
  } catch (error) {
    throw new Error(connectionFailure(error), { cause: error })
  }
}
