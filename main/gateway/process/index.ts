/** What the gateway manager uses of process control. */
export { runDoctorRepair } from "./doctor-repair.ts"
export { findExistingGateway } from "./existing-gateway.ts"
export { unloadLaunchdService } from "./launchd-service.ts"
export { GatewayLifecycleController, LifecycleSupersededError } from "./lifecycle-epoch.ts"
export { killPortConflicts } from "./port-conflicts.ts"
export { waitForPortFree } from "./port-free.ts"
export { spawnGatewayProcess } from "./spawn-gateway.ts"
export { forceKillProcessTree, stopProcessTree } from "./stop-process-tree.ts"
