import type { LucideIcon } from "lucide-react"
import type { ComponentType } from "react"
import type { HostEventChannel, HostEventPayload } from "../../common/host-events.ts"
import type common from "../locales/en/common.json"

/**
 * Describes a page of the application. The `index.ts` of each page's folder exports one, and `pages/index.ts` lists
 * them all. These files load with the first frame, so each page's code is imported only on first use.
 */
export interface PageDefinition {
  /** "/settings/*" also matches all paths below it. */
  path: string
  load: () => Promise<ComponentType>
  /** Fills the window, without the sidebar. */
  outsideLayout?: true
  /** Until developer mode is on, the page isn't in the sidebar, and its path leads to the start page. */
  devModeOnly?: true
  sidebar?: {
    icon: LucideIcon
    /** The key of its text: `sidebar.<label>`. */
    label: keyof typeof common.sidebar
    testId: string
  }
  /** Called when the application's window starts, whatever page it shows. Can return a cleanup function. */
  start?: () => unknown
  /**
   * Called for each gateway process and connection, after the chats have loaded, and again after a visit to a page with
   * `outsideLayout`.
   */
  ready?: () => unknown
  /**
   * Handlers of host events, called whether the page is shown or not. "gateway:chat-message" arrives once for each
   * message, as a `ChatEvent`.
   */
  on?: { [Channel in HostEventChannel]?: (payload: HostEventPayload<Channel>) => unknown }
}
