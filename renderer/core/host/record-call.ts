import { recordUiTelemetry } from "../ui-telemetry.ts"

interface Call {
  /** "module.action" */
  name: string
  payload: unknown
  /** A time from `performance.now()`. */
  startedAt: number
  failure?: Error
}

/** The page sends its diagnostics with this action, and they alone would fill the list. */
const excludedAction = "diagnostics.recordAcpTrace"

/**
 * Records how long a call took, but never its payload or result. In diagnostic mode, also records the method and the
 * error of calls to the gateway.
 */
export function recordCall({ name, payload, startedAt, failure }: Call): void {
  if (name === excludedAction) return
  const { method } = (payload ?? {}) as { method?: string }
  recordUiTelemetry(failure ? `${name}_error` : name, {
    durationMs: Math.round(performance.now() - startedAt),
    ...(name === "gateway.rpc" && isDiagnosticMode() && { method, error: failure?.message }),
  })
}

const storageKey = "tessro-gateway-diagnostics"

export const isDiagnosticMode = () => window.localStorage?.getItem(storageKey) === "on"

export const setDiagnosticMode = (isOn: boolean) => localStorage.setItem(storageKey, isOn ? "on" : "off")
