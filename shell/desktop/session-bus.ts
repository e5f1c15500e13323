import type { MessageBus } from "@jellybrick/dbus-next"

/** Connects to the desktop's session bus (D-Bus). Rejects if there is none. */
export async function connectSessionBus(): Promise<MessageBus> {
  const { sessionBus } = await import("@jellybrick/dbus-next")
  const bus = sessionBus()
  return new Promise((resolve, reject) => {
    bus.once("connect", () => resolve(bus))
    // This listener is never removed: without one, an error would end the application, as when the bus ends later.
    bus.on("error", reject)
  })
}
