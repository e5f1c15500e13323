import type { LucideIcon } from "lucide-react"
import type { ComponentType } from "react"
import type { HostEventChannel, HostEventPayload } from "../../common/host-events.ts"
import type common from "../locales/en/common.json"

/**
 * A page of the application, in one object: the `index.ts` of its folder. `pages/index.ts` lists them all. They load
 * with the first frame, so what the object names is imported on first use.
 */
export interface Page {
  /** "/settings/*" stands for everything below it too. */
  path: string
  load: () => Promise<ComponentType>
  /** Fills the window, without the sidebar. */
  outsideLayout?: true
  /** Leads to the start page until developer mode is on. */
  devModeOnly?: true
  sidebar?: {
    icon: LucideIcon
    /** Its text is "sidebar.<label>". */
    label: keyof typeof common.sidebar
    testId: string
  }
  /** Runs with the start of the application's window, whatever page it shows. Can answer how it ends. */
  start?: () => unknown
  /** Runs once for each gateway and connection, when the chats are loaded. */
  ready?: () => unknown
  /** What it wants to hear, whether it is shown or not. "gateway:chat-message" comes once, as a `ChatEvent`. */
  on?: { [Channel in HostEventChannel]?: (payload: HostEventPayload<Channel>) => unknown }
}
