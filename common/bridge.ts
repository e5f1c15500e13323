import type { HostRequest, HostResponse } from "./host-api.ts"

/** What the page finds in its global scope: `tessro` and `desktopBridge`, and nothing else of the application. */

export interface HostBridge {
  hostInvoke(request: HostRequest): Promise<HostResponse>
}

export type EventListener = (...args: unknown[]) => void

export interface DesktopBridge {
  ipc: {
    /** For the channels in `legacy-ipc-channels.ts`. */
    invoke(channel: string, ...args: unknown[]): Promise<unknown>
    /** Answers a function that ends this one subscription. */
    on(channel: string, listener: EventListener): () => void
    once(channel: string, listener: EventListener): void
    /** Without a listener, every subscription of the channel ends. */
    off(channel: string, listener?: EventListener): void
  }
  openExternal(url: string): Promise<unknown>
  /** Where a file lies that the user dropped or picked; "" for any other. */
  getPathForFile(file: unknown): string
  platform: string
  isDev: boolean
}
