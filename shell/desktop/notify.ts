import { setTimeout as wait } from "node:timers/promises"
import { connectSessionBus } from "./session-bus.ts"

/** Milliseconds. The notification service may have to start first. Without one, there is no response. */
const notifyTimeoutMs = 3000

/** Shows a desktop notification that stays until it is closed. Does nothing on a desktop without them. */
export async function notify(title: string, text: string): Promise<void> {
  await Promise.race([show(title, text).catch(() => {}), wait(notifyTimeoutMs, undefined, { ref: false })])
}

async function show(title: string, text: string): Promise<void> {
  const bus = await connectSessionBus()
  try {
    const { Message, Variant } = await import("@jellybrick/dbus-next")
    const critical = 2
    await bus.call(
      new Message({
        destination: "org.freedesktop.Notifications",
        path: "/org/freedesktop/Notifications",
        interface: "org.freedesktop.Notifications",
        member: "Notify",
        signature: "susssasa{sv}i",
        body: ["Tessro", 0, "", title, text, [], { urgency: new Variant("y", critical) }, 0],
      }),
    )
  } finally {
    bus.disconnect()
  }
}
