import { isChallenge } from "./frames.ts"
import { openGatewaySocket, parseFrame, terminateSocket } from "./gateway-socket.ts"

/** Whether a gateway on the port sends its challenge to a new connection in time. Never sends anything itself. */
export function probeGatewayChallenge(port: number, timeoutMs = 1500): Promise<boolean> {
  return new Promise(resolve => {
    const socket = openGatewaySocket(port)
    const settle = (answer: boolean) => {
      clearTimeout(timer)
      resolve(answer)
      terminateSocket(socket)
    }
    const timer = setTimeout(settle, timeoutMs, false)
    socket.once("error", () => settle(false))
    socket.once("close", () => settle(false))
    socket.on("message", data => {
      try {
        if (isChallenge(parseFrame(data))) settle(true)
      } catch {
        // A message that isn't JSON is no challenge.
      }
    })
  })
}
