import i18next from "i18next"
import { errorMessage } from "../../core/errors.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { readMemoryStatus } from "./memory-status.ts"
import type { DreamDiary } from "./parse-diary.ts"

const timeoutMs = 12_000

export async function requestMemory() {
  const { rpc } = useGatewayStore.getState()
  const [status, diary] = await Promise.all([
    rpc("doctor.memory.status", {}, timeoutMs),
    rpc<DreamDiary | null>("doctor.memory.dreamDiary", {}, timeoutMs),
  ])
  return { status: readMemoryStatus(status), diary }
}

const startingPhrases = [
  "rpc timeout: doctor.memory.",
  "service not initialized",
  "not yet ready",
  "unavailable during gateway startup",
]

/**
 * Returns the message for an error. Shortly after the start, a timeout means that the memory is still being
 * initialised. Other versions of the gateway respond with the other phrases then.
 */
export function describeLoadFailure(error: unknown): string {
  const message = errorMessage(error)
  const isInitializing = startingPhrases.some(phrase => message.toLowerCase().includes(phrase))
  return isInitializing ? i18next.t("dreams:errors.memoryInitializing") : message
}
