import { fieldsOf, type JsonObject } from "../../../../../common/plain-object.ts"
import { stringOrEmpty } from "../../../../core/text-of.ts"
import { endpoint } from "../../endpoints.ts"
import { whyUnreachable } from "../../why-unreachable.ts"
import { renderQrDataUrl } from "../qr/qr-image.ts"

export interface WechatCode {
  id: string
  /** A data URL. */
  image: string
}

const botType = "3"
const pollTimeoutMs = 35_000

export async function fetchWechatCode(routeTag: string | undefined): Promise<WechatCode> {
  const url = `${endpoint("wechat")}/ilink/bot/get_bot_qrcode?bot_type=${botType}`
  const response = await requestJson("Failed to fetch QR code", url, { headers: tagHeader(routeTag) })
  const [id, text] = [stringOrEmpty(response.qrcode), stringOrEmpty(response.qrcode_img_content)]
  if (!id || !text) throw new Error("Failed to generate WeChat QR code")
  return { id, image: renderQrDataUrl(text) }
}

/**
 * Requests the status of a code by long polling: the service responds when something has happened. A timeout is no
 * failure, but returns "wait".
 */
export async function pollWechatCode(
  { id }: WechatCode,
  routeTag: string | undefined,
  cancelled: AbortSignal,
): Promise<JsonObject> {
  const url = `${endpoint("wechat")}/ilink/bot/get_qrcode_status?qrcode=${encodeURIComponent(id)}`
  const timeout = AbortSignal.timeout(pollTimeoutMs)
  try {
    return await requestJson("Failed to poll QR status", url, {
      headers: { "iLink-App-ClientVersion": "1", ...tagHeader(routeTag) },
      signal: AbortSignal.any([cancelled, timeout]),
    })
  } catch (error) {
    if (timeout.aborted && !cancelled.aborted) return { status: "wait" }
    throw error
  }
}

const tagHeader = (routeTag: string | undefined): Record<string, string> =>
  routeTag ? { SKRouteTag: routeTag } : {}

async function requestJson(failure: string, url: string, options: RequestInit): Promise<JsonObject> {
  // Not `proxyAwareFetch`, on purpose: WeChat's service is to be requested without the user's proxy.
  const response = await fetch(url, options).catch(error => {
    throw new Error(`${failure}: ${whyUnreachable(error, "WeChat")}`, { cause: error })
  })
  if (response.ok) return fieldsOf(await response.json())
  const { status, statusText } = response
  const body = await response.text().catch(() => "(unreadable)")
  throw new Error(`${failure}: ${status} ${statusText} ${body}`)
}
