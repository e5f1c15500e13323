import type { MessageBus } from "@jellybrick/dbus-next"

/** Connects to the desktop's session bus; fails when there is none. */
export async function connectSessionBus(): Promise<MessageBus> {
  const { sessionBus } = await import("@jellybrick/dbus-next")
  const bus = sessionBus()
  return new Promise((resolve, reject) => {
    bus.once("connect", () => resolve(bus))
    // Stays: an error that nobody hears, when the bus ends later, would end the application.
    bus.on("error", reject)
  })
}
