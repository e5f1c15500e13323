import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import type { requestPlatformApi } from "../../lumarix/platform-api.ts"
import { describableMediaTypes } from "../media-items.ts"
import { buildVisionRequest } from "./vision-request.ts"

export type PlatformRequest = typeof requestPlatformApi

const maxReasonLength = 500

/** Asks the platform to describe images, videos and audio in words. */
export async function describeMediaWithVision(
  media: readonly ChatMediaItem[],
  request: PlatformRequest,
  signal?: AbortSignal,
): Promise<string> {
  const response = await request("/chat/completions", {
    apiPrefix: "prod-api/v1",
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: await buildVisionRequest(
      media.filter(({ mimeType }) => describableMediaTypes.has(mimeType)),
      signal,
    ),
    signal,
  })
  const body: unknown = await response.json().catch(() => undefined)
  if (!response.ok) {
    const text = typeof body === "string" ? body : (JSON.stringify(body) ?? "")
    const reason = text && `: ${text.slice(0, maxReasonLength)}`
    throw new Error(`LumarixAI vision fallback failed (${response.status})${reason}`)
  }
  const description = descriptionIn(body)
  if (!description) throw new Error("LumarixAI vision fallback returned an empty result")
  return description
}

function descriptionIn(body: unknown): string {
  const choices = isPlainObject(body) && Array.isArray(body.choices) ? body.choices : []
  const content = choices[0]?.message?.content
  const texts = Array.isArray(content) ? content.map(partText) : [content]
  return texts
    .filter(text => typeof text === "string")
    .join("\n")
    .trim()
}

const partText = (part: unknown) => {
  const { text, content } = isPlainObject(part) ? part : {}
  return [text, content].find(value => typeof value === "string") ?? ""
}
