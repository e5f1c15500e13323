import { WebSocket } from "ws"
import { logger } from "../../core/logger.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { connectGatewaySocket } from "../protocol/connect-socket.ts"
import type { DeviceIdentity } from "../protocol/device-keys.ts"
import { terminateSocket } from "../protocol/gateway-socket.ts"
import { type PendingRequests, rejectAllPending } from "../protocol/pending-requests.ts"
import { sendRequest } from "../protocol/send-request.ts"

interface ConnectionHooks {
  onOpen(port: number): void
  onPong(): void
  onFrame(frame: unknown): void
  onClose(code: number): void
}

/** The only socket to the gateway. Events of an older socket are ignored. */
export class GatewayConnection {
  readonly pending: PendingRequests = new Map()
  readonly #platform: string
  readonly #hooks: ConnectionHooks
  #socket: WebSocket | undefined
  #generation = 0

  constructor(platform: string, hooks: ConnectionHooks) {
    this.#platform = platform
    this.#hooks = hooks
  }

  /** A number that changes with every connect and every stop. */
  get generation() {
    return this.#generation
  }

  get isOpen() {
    return this.#socket?.readyState === WebSocket.OPEN
  }

  /** Whether a message still waits for the gateway to accept it. */
  get isSendingMessage() {
    return [...this.pending.values()].some(({ method }) => method === "chat.send")
  }

  request(method: string, params?: unknown, timeoutMs?: number) {
    return sendRequest(this.#socket, this.pending, method, params, timeoutMs)
  }

  ping() {
    if (this.isOpen) this.#socket?.ping()
  }

  /** Also resolves, without a connection, if a newer connect or a stop has superseded this one. */
  async connect(port: number, deviceIdentity: DeviceIdentity | undefined) {
    this.#generation += 1
    const generation = this.#generation
    let own: WebSocket | undefined
    // During the handshake `own` isn't set yet, but the gateway's response has to get through.
    const isCurrent = () => generation === this.#generation && (!own || own === this.#socket)

    const socket = await connectGatewaySocket({
      port,
      deviceIdentity,
      platform: this.#platform,
      pendingRequests: this.pending,
      getToken: () => getSetting("gatewayToken"),
      onHandshakeComplete: socket => {
        if (generation !== this.#generation) {
          terminateSocket(socket)
          return
        }
        this.drop()
        own = socket
        this.#socket = socket
        socket.on("pong", () => {
          if (isCurrent()) this.#hooks.onPong()
        })
        this.#hooks.onOpen(port)
      },
      onMessage: frame => {
        if (isCurrent()) this.#hooks.onFrame(frame)
      },
      onCloseAfterHandshake: code => {
        if (!isCurrent()) {
          logger.debug("Ignoring close from stale Gateway WebSocket")
          return
        }
        this.#socket = undefined
        this.#hooks.onClose(code)
      },
    })
    if (generation !== this.#generation) terminateSocket(socket)
  }

  /** Closes the socket without notifying anybody: its close event counts as stale. */
  drop() {
    const socket = this.#socket
    this.#socket = undefined
    terminateSocket(socket)
  }

  /** Like `drop`, and also makes a handshake in progress stale. */
  invalidate() {
    this.#generation += 1
    this.drop()
  }

  failPending(message: string) {
    rejectAllPending(this.pending, new Error(message))
  }
}
