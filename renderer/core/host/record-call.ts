import { recordUiTelemetry } from "../ui-telemetry.ts"

interface Call {
  /** "module.action" */
  name: string
  payload: unknown
  /** As `performance.now` told it. */
  startedAt: number
  failure?: Error
}

/** Reports what the page does, and would fill the list by itself. */
const unrecorded = "diagnostics.recordAcpTrace"

/** Keeps how long a call took, never what was sent or answered. Diagnostic mode tells more of calls to the gateway. */
export function recordCall({ name, payload, startedAt, failure }: Call): void {
  if (name === unrecorded) return
  const { method } = (payload ?? {}) as { method?: string }
  recordUiTelemetry(failure ? `${name}_error` : name, {
    durationMs: Math.round(performance.now() - startedAt),
    ...(name === "gateway.rpc" && isDiagnosticMode() && { method, error: failure?.message }),
  })
}

const storageKey = "tessro-gateway-diagnostics"

export const isDiagnosticMode = () => window.localStorage?.getItem(storageKey) === "on"

export const setDiagnosticMode = (isOn: boolean) => localStorage.setItem(storageKey, isOn ? "on" : "off")
