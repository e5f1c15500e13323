import type { AppSettings } from "../common/app-settings.ts"
import type { HostServices } from "../common/host-api.ts"
import type { ChatParts } from "./chat/chat-parts.ts"
import { HostApiRegistry } from "./core/host-api/host-registry.ts"
import type { LaunchSwitches } from "./core/startup/launch-switches.ts"
import type { ChatHistoryLimiter } from "./gateway/host/chat-history-limiter.ts"
import type { GatewayManager } from "./gateway/manager/gateway-manager.ts"

/**
 * A part of the main process, such as chats or skills, exported by the `index.ts` of its folder. `features` lists all
 * of them. The page's first requests wait until each is imported, so import large modules on first use (see
 * `lazyActions`).
 */
export interface Feature {
  /** Used in log lines. */
  name: string
  /** Returns the actions that the page can call. Several features may add different actions to the same module. */
  host?(parts: Parts): HostServices
  /** Forwards the feature's events to the page. Called before any feature starts. */
  pageEvents?(parts: Parts): void
  /**
   * Called once the window exists. The next feature and the gateway's start wait for it, so don't await long work. In
   * test mode, it must not touch anything beyond the application's own folder. With a `gatewayBackupFailure`, it
   * must not write the gateway's files.
   */
  start?(parts: Parts): void | Promise<void>
  /** Called with the changed settings, and with all of them. After a reset, all count as changed. */
  settingsChanged?(changed: Partial<AppSettings>, settings: AppSettings, parts: Parts): void | Promise<void>
  /** Called when the application quits, which waits up to five seconds for it. */
  stop?(parts: Parts): void | Promise<void>
  /**
   * Called if `stop` has failed or taken too long, and after every uncaught error. Must have killed the feature's
   * processes (SIGKILL) when it resolves.
   */
  forceStop?(parts: Parts): void | Promise<void>
}

/**
 * The singletons of the main process, for start-up steps and features. Add a field for each new one. Those with "!" are
 * created by the step or feature that their comment names, and are undefined before.
 */
export class Parts {
  readonly switches: LaunchSwitches
  readonly hostRegistry = new HostApiRegistry()
  /** Resolves when all host modules are registered. */
  readonly hostServicesReady = Promise.withResolvers<void>()
  /** Empty until the step "host services". */
  features: readonly Feature[] = []

  /** Created by the step "gateway manager", like the next field. */
  gatewayManager!: GatewayManager
  chatHistoryLimiter!: ChatHistoryLimiter
  /** Created by the feature "chat". */
  chat!: ChatParts

  /**
   * Why the gateway's files could not be backed up before its update. While this is set, nothing may write them. The
   * gateway's start retries the backup, and if that fails as well, the gateway's status reports it to the page.
   */
  gatewayBackupFailure: string | undefined

  constructor(switches: LaunchSwitches) {
    this.switches = switches
  }
}
