import { setTimeout as wait } from "node:timers/promises"
import { connectSessionBus } from "./session-bus.ts"

/** Starting the desktop's service for notifications can take a while; without one there is no answer. */
const longestAnswer = 3000

/** Shows a notification of the desktop that stays until it is closed. Nothing happens where there is none. */
export async function notify(title: string, text: string): Promise<void> {
  await Promise.race([show(title, text).catch(() => {}), wait(longestAnswer, undefined, { ref: false })])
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
