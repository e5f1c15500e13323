import type { MessageBus } from "@jellybrick/dbus-next"

/** Connects to the desktop's session bus; fails when there is none. `onLost` hears of the end of the connection. */
export async function connectSessionBus(onLost: () => void = () => {}): Promise<MessageBus> {
  const { sessionBus } = await import("@jellybrick/dbus-next")
  const bus = sessionBus()
  return new Promise((resolve, reject) => {
    bus.once("connect", () => resolve(bus))
    bus.on("error", error => {
      reject(error)
      onLost()
    })
  })
}
