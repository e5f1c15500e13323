export interface DiagnosticsActions {
  gatewaySnapshot(): unknown
  acpTrace(): unknown
  recordAcpTrace(payload: unknown): unknown
}
