import type { DeviceIdentity } from "../protocol/device-keys.ts"
import type { GatewayEmitter } from "../protocol/manager-events.ts"
import type { GatewaySupervision } from "../supervision/supervision.ts"
import type { GatewayConnection } from "./connection.ts"
import type { GatewayLifecycleController } from "./lifecycle-epoch.ts"
import type { OwnedChild } from "./owned-child.ts"
import type { ResponseRecorder } from "./response-recorder.ts"
import type { GatewayStatusHolder } from "./status-holder.ts"
import type { GatewayTimings } from "./timings.ts"
import type { HealthCheck } from "./watch/health-check.ts"
import type { Heartbeat } from "./watch/heartbeat.ts"

/** What all parts of the manager share: the gateway's state, and the objects that watch and control it. */
export interface GatewayCore {
  readonly events: GatewayEmitter
  readonly timings: GatewayTimings
  readonly platform: NodeJS.Platform
  readonly status: GatewayStatusHolder
  readonly child: OwnedChild
  readonly connection: GatewayConnection
  /** Lets a start notice that a newer start or a stop has superseded it. */
  readonly epoch: GatewayLifecycleController
  /** Pings the gateway: a connection can be open although the gateway hangs. */
  readonly heartbeat: Heartbeat
  /** Checks that the connection is open. */
  readonly healthCheck: HealthCheck
  /** Records when the gateway last responded, and its failed calls. */
  readonly diagnostics: ResponseRecorder
  /** Watches the agents' runs, not the gateway's process. */
  readonly supervision: GatewaySupervision
  /** False after a stop, and after failures that a retry can't fix. */
  autoRecovery: boolean
  deviceIdentity?: DeviceIdentity
}
