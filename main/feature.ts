import type { AppSettings } from "../common/app-settings.ts"
import type { HostServices } from "../common/host-api.ts"
import type { ChatParts } from "./chat/chat-parts.ts"
import { HostApiRegistry } from "./core/host-api/host-registry.ts"
import type { LaunchSwitches } from "./core/startup/launch-switches.ts"
import type { ChatHistoryLimiter } from "./gateway/host/chat-history-limiter.ts"
import type { GatewayManager } from "./gateway/manager/gateway-manager.ts"

/**
 * Something that the main process can do, in one object: the `index.ts` of its folder. `main/features.ts` lists them
 * all. The page's first requests wait until every one is loaded, so import heavy things on first use (`loadedOnUse`).
 */
export interface Feature {
  /** As the log calls it. */
  name: string
  /** What the page can ask for. Several features may share a module, each with actions of its own. */
  host?(parts: Parts): HostServices
  /** Connects what it emits with the page's channels, before anything can happen. */
  pageEvents?(parts: Parts): void
  /**
   * Runs once the window is up. The next feature waits for it, and so does the gateway's start: don't await long work.
   * In test mode it leaves out what reaches beyond the application's own folder; with a `gatewayPreparationFailure`
   * whatever writes the gateway's files.
   */
  start?(parts: Parts): void | Promise<void>
  /** Gets the changed settings and all of them. A reset changes all. */
  settingsChanged?(changed: Partial<AppSettings>, settings: AppSettings, parts: Parts): void | Promise<void>
  /** Has five seconds before the application ends. */
  stop?(parts: Parts): void | Promise<void>
  /** The hard way, when `stop` failed or took too long. Has ended its processes (SIGKILL) when it resolves. */
  forceStop?(parts: Parts): void | Promise<void>
}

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

  /**
   * Why the gateway's files could not be saved before its update. Nothing may write them then. The gateway's start
   * tries it again, and when that fails too, its status tells the page.
   */
  gatewayPreparationFailure: string | undefined

  constructor(switches: LaunchSwitches) {
    this.switches = switches
  }
}
