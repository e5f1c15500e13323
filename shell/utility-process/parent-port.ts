import { EventEmitter } from "node:events"

interface ParentPort extends EventEmitter<{ message: [event: { data: unknown }] }> {
  postMessage(message: unknown): void
}

declare global {
  namespace NodeJS {
    interface Process {
      /** The channel to the application. Set only in its utility processes. */
      parentPort?: ParentPort
    }
  }
}

export function openParentPort(): ParentPort {
  const port = new EventEmitter<{ message: [event: { data: unknown }] }>()
  // Messages queue in the channel until there is a listener. From then on, the channel keeps the process alive.
  port.once("newListener", () => {
    process.on("message", data => port.emit("message", { data }))
    process.channel?.ref()
  })
  return Object.assign(port, {
    postMessage(message: unknown) {
      process.send?.(message, undefined, undefined, () => {})
    },
  })
}
