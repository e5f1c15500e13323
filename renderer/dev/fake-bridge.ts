/*
 * Puts two objects on `window` that the page would otherwise get from the desktop app. Requests go
 * through `tessro.hostInvoke` to a handler in `fakeServices`, and its result or error comes back
 * in an envelope. Events take the other direction: `desktopBridge.ipc` registers listeners in a
 * shared map, and `sendHostEvent` calls them.
 */
import type { DesktopBridge, EventListener, HostBridge } from "../../common/bridge.ts"
import type { HostEventArguments, PageEventChannel } from "../../common/host-events.ts"
import { fakeServices } from "./fake-services.ts"
import { registerSampleExtension } from "./sample-extension.tsx"

/** Simulates the main process while the page runs in an ordinary browser. */

type Handler = (payload?: unknown) => unknown

/**
 * A set per channel means that a listener registered twice is called once.
 */
const listeners = new Map<string, Set<EventListener>>()

/** Sends an event as the main process would. Also available in the browser's console. */
export function sendHostEvent<Channel extends PageEventChannel>(
  channel: Channel,
  ...payload: HostEventArguments<Channel>
): void {
  // Loops over a copy, because a listener may remove itself or add others while the event is being
  // sent. Those added take part from the next event on.
  for (const listener of [...(listeners.get(channel) ?? [])]) listener(...payload)
}

const tessro: HostBridge = {
  async hostInvoke({ id, module, action, payload }) {
    const actions = (fakeServices as Record<string, Record<string, Handler>>)[module]
    // The check for own properties keeps inherited names such as "toString" from passing as
    // actions.
    const handler = actions && Object.hasOwn(actions, action) ? actions[action] : undefined
    if (!handler) {
      const message = `Unsupported host request: ${module}.${action}`
      return { id, ok: false, error: { code: "UNSUPPORTED", message } }
    }
    try {
      // Cloning gives the page a copy, as a message between processes would, and makes an answer
      // fail if it contains a function. The `await` must be inside the `try`, or a rejected
      // handler would escape the `catch`.
      return { id, ok: true, data: structuredClone(await handler(payload)) }
    } catch (error) {
      return { id, ok: false, error: { code: "INTERNAL", message: (error as Error).message } }
    }
  },
}

const desktopBridge: DesktopBridge = {
  ipc: {
    // Being async, it rejects its promise instead of throwing at the caller.
    invoke: async channel => {
      throw new Error(`No handler registered for "${channel}"`)
    },
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => all.delete(listener)
    },
    once(channel, listener) {
      const end = desktopBridge.ipc.on(channel, (...args) => {
        // Unregisters first, so a listener that triggers the same event again isn't called twice.
        end()
        listener(...args)
      })
    },
    off(channel, listener) {
      // Without a listener, the channel loses all of them.
      if (listener) listeners.get(channel)?.delete(listener)
      else listeners.delete(channel)
    },
  },
  openExternal: async url => window.open(url, "_blank", "noopener"),
  getPathForFile: file => (file instanceof File ? `/home/you/${file.name}` : ""),
  platform: "linux",
  isDev: true,
}

Object.assign(window, { tessro, desktopBridge, sendHostEvent })
registerSampleExtension()

// Skips the setup wizard, which is still shown at "/#/setup". With "?e2eSkipSetup=0", it appears automatically.
const url = new URL(location.href)
if (!url.searchParams.has("e2eSkipSetup")) {
  url.searchParams.set("e2eSkipSetup", "1")
  // Rewrites the address without a reload or a new history entry, and keeps the state stored with
  // the current one.
  history.replaceState(history.state, "", url)
}
