import type { AppSettings } from "../../common/app-settings.ts"
import type { HostServices } from "../../common/host-api.ts"
import type { Parts } from "./startup/parts.ts"

/**
 * Something that the main process can do, in one object: the `index.ts` of its folder. `main/features.ts` lists them
 * all. The page's first requests wait until every one is loaded, so import heavy things on first use.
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
  settingsChanged?(changed: Partial<AppSettings>, settings: AppSettings): void | Promise<void>
  /** Has five seconds before the application ends. */
  stop?(parts: Parts): void | Promise<void>
  /** The hard way, when `stop` failed or took too long. Has ended its processes (SIGKILL) when it resolves. */
  forceStop?(parts: Parts): void | Promise<void>
}
