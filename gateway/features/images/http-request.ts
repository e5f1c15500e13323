import { APICallError } from "@ai-sdk/provider"

export async function download(url: string, signal: AbortSignal): Promise<Buffer> {
  const response = await request(url, { signal })
  return Buffer.from(await response.arrayBuffer())
}

/** Throws the same type of errors as the SDK does for models. */
export async function request(url: string, init: RequestInit): Promise<Response> {
  const about = { url, requestBodyValues: {} }
  const response = await fetch(url, init).catch(error => {
    throw new APICallError({ ...about, message: "no answer", cause: error })
  })
  if (response.ok) return response
  throw new APICallError({
    ...about,
    message: response.statusText || "an error",
    statusCode: response.status,
    responseHeaders: Object.fromEntries(response.headers),
    responseBody: await response.text(),
  })
}
