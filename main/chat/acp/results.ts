import type { AcpFailure } from "../../../common/host/chat.ts"
import { messageOf } from "../../core/text-of.ts"
import { maskSecrets } from "../mask-secrets.ts"
import { upstreamTimeoutCode } from "../upstream-timeout.ts"

export function failure(error: unknown): AcpFailure {
  const errorCode = upstreamTimeoutCode(error)
  return { success: false, error: maskSecrets(messageOf(error)), ...(errorCode && { errorCode }) }
}

export function isAcpSessionKey(value: unknown): value is string {
  return typeof value === "string" && value.startsWith("agent:") && value.length > 6
}
