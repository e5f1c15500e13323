import type { HostService } from "../../../common/host-api.ts"
import { recordRendererTrace } from "../../chat/renderer-trace.ts"
import { snapshotAcpTrace } from "../../chat/trace-ring.ts"

export function createDiagnosticsHostService(): Pick<
  HostService<"diagnostics">,
  "acpTrace" | "recordAcpTrace"
> {
  return { acpTrace: snapshotAcpTrace, recordAcpTrace: recordRendererTrace }
}
