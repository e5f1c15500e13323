import { WebSocket } from "ws"
import { testControl } from "./test-control.ts"

/** Drops outgoing messages: all of them, as if the gateway hung, or only certain events. */
export function wrapSockets() {
  const { send, pong } = WebSocket.prototype
  WebSocket.prototype.send = function (this: WebSocket, ...args: unknown[]) {
    if (!isDropped(String(args[0]))) Reflect.apply(send, this, args)
  }
  WebSocket.prototype.pong = function (this: WebSocket, ...args: unknown[]) {
    if (!testControl().silent) return Reflect.apply(pong, this, args)
    // Otherwise ws counts it as a pending pong, and closes the connection when there are too many.
    const done = args.at(-1)
    if (typeof done === "function") done()
  }
}

function isDropped(frame: string): boolean {
  const { silent, challenge, ready } = testControl()
  const isEvent = (name: string) => frame.startsWith(`{"type":"event","event":"${name}"`)
  return (
    silent === true ||
    (challenge === false && isEvent("connect.challenge")) ||
    (ready === false && isEvent("gateway.ready"))
  )
}
