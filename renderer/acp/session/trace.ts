import { hostApi } from "../../core/host/host-api.ts"
import type { SessionRef } from "./types.ts"

/** Writes to the host's trace log, for debugging. Errors are ignored. */
export function trace(
  event: string,
  direction: "prompt" | "projection",
  { sessionKey, generation }: SessionRef,
  details: Record<string, unknown>,
): void {
  hostApi.diagnostics
    .recordAcpTrace({ event, direction, sessionKey, generation, details })
    .catch(() => undefined)
}
