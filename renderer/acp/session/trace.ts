import { hostApi } from "../../core/host/host-api.ts"

interface Traced {
  sessionKey: string
  generation: number
}

/** Writes to the host's trace log, for debugging. Errors are ignored. */
export function trace(
  event: string,
  direction: "prompt" | "projection",
  { sessionKey, generation }: Traced,
  details: Record<string, unknown>,
): void {
  hostApi.diagnostics
    .recordAcpTrace({ event, direction, sessionKey, generation, details })
    .catch(() => undefined)
}
