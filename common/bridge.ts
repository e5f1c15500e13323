import type { HostRequest, HostResponse } from "./host-api.ts"

// The page has no other access to the main process than these two global objects.

/** The global object `tessro`. */
export interface HostBridge {
  hostInvoke(request: HostRequest): Promise<HostResponse>
}

export type EventListener = (...args: unknown[]) => void

/** The global object `desktopBridge`. */
export interface DesktopBridge {
  ipc: {
    /** Calls the main process on one of the `legacyInvokeChannels`. */
    invoke(channel: string, ...args: unknown[]): Promise<unknown>
    /** Returns a function that removes the listener. */
    on(channel: string, listener: EventListener): () => void
    once(channel: string, listener: EventListener): void
    /**
     * Without `listener`, removes all listeners of the channel. Can't remove a single listener that `on` or `once` has
     * added, since they wrap it: for that, `on` returns a function.
     */
    off(channel: string, listener?: EventListener): void
  }
  openExternal(url: string): Promise<unknown>
  /** Returns the path of a `File` that the user has dropped or selected, or "" for any other value. */
  getPathForFile(file: unknown): string
  platform: string
  isDev: boolean
}
