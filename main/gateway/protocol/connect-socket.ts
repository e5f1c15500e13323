import type { Socket } from "node:net"
import type { WebSocket } from "ws"
import { isPlainObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { assertOwnPeer } from "../process/port-listeners-linux.ts"
import { buildConnectRequest } from "./connect-request.ts"
import type { DeviceIdentity } from "./device-keys.ts"
import { isChallenge } from "./frames.ts"
import { gatewaySocketUrl, openGatewaySocket, parseFrame, terminateSocket } from "./gateway-socket.ts"
import type { PendingRequests } from "./pending-requests.ts"
import { traceFrame } from "./trace.ts"

export interface ConnectOptions {
  port: number
  deviceIdentity?: DeviceIdentity
  platform: string
  /** Also receives the connect request, whose response is matched like every other. */
  pendingRequests: PendingRequests
  getToken(): Promise<string | undefined>
  onHandshakeComplete(socket: WebSocket): void
  /** Called with every frame except the challenge, and so with the response to the connect request, too. */
  onMessage(frame: unknown): void
  onCloseAfterHandshake(code: number): void
  challengeTimeoutMs?: number
  connectTimeoutMs?: number
}

/** Opens a socket and authenticates the application. Resolves with the socket once the gateway has accepted it. */
export function connectGatewaySocket(options: ConnectOptions): Promise<WebSocket> {
  const { port, pendingRequests, challengeTimeoutMs = 10_000, connectTimeoutMs = 20_000 } = options
  logger.debug(`Connecting Gateway WebSocket (${gatewaySocketUrl(port)})`)
  const socket = openGatewaySocket(port)

  return new Promise((resolve, reject) => {
    let connection: Socket | undefined
    let challenged = false
    let accepted = false
    let settled = false
    let connectId = ""
    let connectTimer: NodeJS.Timeout | undefined

    const cleanUp = () => {
      settled = true
      clearTimeout(challengeTimer)
      clearTimeout(connectTimer)
      pendingRequests.delete(connectId)
    }
    const fail = (reason: unknown) => {
      if (settled) return
      cleanUp()
      if (!accepted) terminateSocket(socket)
      reject(reason instanceof Error ? reason : new Error(String(reason)))
    }
    const challengeTimer = setTimeout(() => {
      logger.error("Gateway connect.challenge not received within timeout")
      fail(new Error("Timed out waiting for connect.challenge from Gateway"))
    }, challengeTimeoutMs)

    const sendConnectRequest = async (challengeNonce: string) => {
      logger.debug("Sending connect handshake with challenge nonce")
      // Before the token is sent: whoever gets it can run commands through the user's own gateway.
      await assertOwnPeer(port, connection?.localPort)
      const token = await options.getToken()
      if (settled) return
      const { deviceIdentity, platform } = options
      const request = buildConnectRequest({ challengeNonce, token, deviceIdentity, platform })
      connectId = request.connectId
      connectTimer = setTimeout(() => {
        logger.error("Gateway connect handshake timed out")
        fail(new Error("Connect handshake timeout"))
      }, connectTimeoutMs)
      pendingRequests.set(connectId, {
        timeout: connectTimer,
        resolve: () => {
          accepted = true
          logger.debug("Gateway connect handshake completed")
          options.onHandshakeComplete(socket)
          cleanUp()
          resolve(socket)
        },
        reject: error => {
          logger.error("Gateway connect handshake failed:", error)
          fail(error)
        },
      })
      traceFrame("send", request.frame)
      socket.send(JSON.stringify(request.frame))
    }

    const answerChallenge = (payload: unknown) => {
      challenged = true
      clearTimeout(challengeTimer)
      const nonce = isPlainObject(payload) ? payload.nonce : undefined
      if (typeof nonce !== "string" || !nonce) {
        fail(new Error("Gateway connect.challenge missing nonce"))
        return
      }
      logger.debug("Received connect.challenge, sending handshake")
      sendConnectRequest(nonce).catch(fail)
    }

    socket.on("upgrade", response => {
      connection = response.socket
    })
    socket.on("open", () => logger.debug("Gateway WebSocket opened, waiting for connect.challenge..."))
    socket.on("message", data => {
      let frame: unknown
      try {
        frame = parseFrame(data)
      } catch (error) {
        logger.debug("Failed to parse Gateway WebSocket message:", error)
        return
      }
      traceFrame("recv", frame)
      if (!challenged && isChallenge(frame)) answerChallenge(frame.payload)
      else options.onMessage(frame)
    })
    socket.on("close", (code, reasonBytes) => {
      const reason = reasonBytes.toString() || "unknown"
      const handshake = accepted ? "ok" : "pending"
      logger.warn(`Gateway WebSocket closed (code=${code}, reason=${reason}, handshake=${handshake})`)
      if (accepted) options.onCloseAfterHandshake(code)
      else fail(new Error(`WebSocket closed before handshake: ${reason}`))
    })
    socket.on("error", error => {
      const refused = "code" in error && error.code === "ECONNREFUSED"
      if ((settled && !accepted) || refused || error.message.includes("closed before handshake")) {
        logger.debug(`Gateway WebSocket connection error (transient): ${error.message}`)
      } else {
        logger.error("Gateway WebSocket error:", error)
      }
      if (!accepted) fail(error)
    })
  })
}
