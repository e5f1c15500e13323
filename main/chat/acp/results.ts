import type { AcpFailure } from "../../../common/host/chat.ts"
import { isAgentSessionKey } from "../../../common/session-keys.ts"
import { maskSecrets } from "../../core/mask-secrets.ts"
import { messageOf } from "../../core/text-of.ts"
import { upstreamTimeoutCode } from "../upstream-timeout.ts"

export function acpFailure(error: unknown): AcpFailure {
  const errorCode = upstreamTimeoutCode(error)
  return { success: false, error: maskSecrets(messageOf(error)), ...(errorCode && { errorCode }) }
}

export function isAcpSessionKey(value: unknown): value is string {
  return isAgentSessionKey(value) && value !== "agent:"
}
