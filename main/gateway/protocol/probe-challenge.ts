import { isChallenge } from "./frames.ts"
import { openGatewaySocket, parseFrame, terminateSocket } from "./gateway-socket.ts"

/** Whether a gateway on the port sends its challenge to a new connection in time. Never sends anything itself. */
export function probeGatewayChallenge(port: number, timeoutMs = 1500): Promise<boolean> {
  return new Promise(resolve => {
    const socket = openGatewaySocket(port)
    const finish = (isGateway: boolean) => {
      clearTimeout(timer)
      resolve(isGateway)
      terminateSocket(socket)
    }
    const timer = setTimeout(finish, timeoutMs, false)
    socket.once("error", () => finish(false))
    socket.once("close", () => finish(false))
    socket.on("message", data => {
      try {
        if (isChallenge(parseFrame(data))) finish(true)
      } catch {
        // A message that isn't JSON is no challenge.
      }
    })
  })
}
