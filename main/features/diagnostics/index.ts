import type { HostService } from "../../../common/host-api.ts"
import { recordRendererTrace } from "../../chat/renderer-trace.ts"
import { snapshotAcpTrace } from "../../chat/trace-ring.ts"
import type { HostApiContribution } from "../../core/host-api/host-registry.ts"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import type { Extension } from "../extensions/extension.ts"

/** Actions for troubleshooting. */
export const diagnostics: Omit<Extension, "id"> = {
  setup() {},
  getHostApiContributions: ({ gatewayManager }) => [
    { module: "diagnostics", actions: actionsFor(gatewayManager) as HostApiContribution["actions"] },
  ],
}

const actionsFor = (gatewayManager: GatewayManager): HostService<"diagnostics"> => ({
  ...lazyActions(["gatewaySnapshot"], async () => {
    const { takeGatewaySnapshot } = await import("./gateway-snapshot.ts")
    return { gatewaySnapshot: () => takeGatewaySnapshot(gatewayManager) }
  }),
  acpTrace: snapshotAcpTrace,
  recordAcpTrace: recordRendererTrace,
})
