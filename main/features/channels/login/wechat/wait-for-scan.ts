import { setTimeout as sleep } from "node:timers/promises"
import { stringOrEmpty } from "../../../../core/text-of.ts"
import { readWechatRouteTag } from "./route-tag.ts"
import type { WechatBot } from "./save-account.ts"
import { fetchWechatCode, pollWechatCode, type WechatCode } from "./service.ts"

const maxCodes = 3
const scanTimeoutMs = 480_000

interface Options {
  signal: AbortSignal
  /** Called with a new code when the previous one has expired. */
  onNewCode(code: WechatCode): void
  pauseMs: number
}

/**
 * Waits until the user confirms the login on the phone. Returns the bot, or a message that explains why there is none.
 * Its requests carry the channel's route tag: that of an account counts only for the first code.
 */
export async function waitForScan(
  first: WechatCode,
  { signal, onNewCode, pauseMs }: Options,
): Promise<WechatBot | string> {
  const deadline = Date.now() + scanTimeoutMs
  const routeTag = await readWechatRouteTag()
  let code = first
  let shown = 1
  while (Date.now() < deadline) {
    const response = await pollWechatCode(code, routeTag, signal)
    if (response.status === "confirmed") return botIn(response)
    if (response.status === "expired") {
      if (++shown > maxCodes) {
        return "The QR code expired too many times. Generate a new QR code and try again."
      }
      code = await fetchWechatCode(routeTag)
      signal.throwIfAborted()
      onNewCode(code)
    }
    await sleep(pauseMs, undefined, { signal })
  }
  return "Timed out waiting for WeChat QR confirmation."
}

function botIn(response: Record<string, unknown>): WechatBot | string {
  const [id, token] = [stringOrEmpty(response.ilink_bot_id), stringOrEmpty(response.bot_token)]
  return id && token
    ? { id, token, baseUrl: stringOrEmpty(response.baseurl), userId: stringOrEmpty(response.ilink_user_id) }
    : "WeChat login succeeded but the server did not return the required account credentials."
}
