import { EventEmitter } from "node:events"

export interface ParentPort extends EventEmitter<{ message: [event: { data: unknown }] }> {
  postMessage(message: unknown): void
}

declare global {
  namespace NodeJS {
    interface Process {
      /** Leads to the application; only in its utility processes. */
      parentPort?: ParentPort
    }
  }
}

export function openParentPort(): ParentPort {
  const port = new EventEmitter<{ message: [event: { data: unknown }] }>()
  // Messages wait in the channel until somebody listens; a process that listens lives on.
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
