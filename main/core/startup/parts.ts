import type { ChatParts } from "../../chat/chat-parts.ts"
import type { ChatHistoryLimiter } from "../../gateway/host/chat-history-limiter.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import type { Feature } from "../feature.ts"
import { HostApiRegistry } from "../host-registry.ts"
import type { LaunchSwitches } from "./launch-switches.ts"

/**
 * The objects of which the process has one each. Start-up steps and features get this record;
 * whoever adds such an object adds its field here. What a step creates is declared with "!" and named after the
 * step in a comment: the steps before it don't have it yet.
 */
export class Parts {
  readonly switches: LaunchSwitches
  readonly hostRegistry = new HostApiRegistry()
  /** Resolves when every host module is registered. */
  readonly hostServicesReady = Promise.withResolvers<void>()
  /** None until the step "host services". */
  features: readonly Feature[] = []

  /** By the step "gateway manager", like the next. */
  gatewayManager!: GatewayManager
  chatHistoryLimiter!: ChatHistoryLimiter
  /** By the feature "chat". */
  chat!: ChatParts

  /** Why the gateway's files could not be prepared. No step that writes them runs then, and the page is told. */
  gatewayPreparationFailure: string | undefined

  constructor(switches: LaunchSwitches) {
    this.switches = switches
  }
}
