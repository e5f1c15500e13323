import { hostApi } from "../../core/host/host-api.ts"

interface Traced {
  sessionKey: string
  generation: number
}

/** Leaves a line in the host's trace, for whoever looks for the reason of a fault. Its own failure is none. */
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
