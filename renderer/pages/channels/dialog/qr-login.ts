import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { hostEvents } from "../../../core/host/host-events.ts"
import { withoutUndefined } from "../../../core/host/methods.ts"

interface Account {
  channelType: string
  accountId?: string
  agentId?: string
}

interface LoginHandlers {
  code: (image: string) => void
  connected: (accountId?: string) => void
  /** The login has started, but failed. */
  failed: (reason: string) => void
  /** The login couldn't be started. */
  notStarted: (error: unknown) => void
}

let latestLogin: object | undefined

/** Starts a login by QR code. Returns a function that cancels it. */
export function startQrLogin(
  { channelType, accountId, agentId }: Account,
  handlers: LoginHandlers,
): () => void {
  const login = {}
  latestLogin = login
  const unsubscribers = [
    hostEvents.onChannelQr(channelType, payload => {
      const image = codeImage(payload)
      if (image) handlers.code(image)
    }),
    hostEvents.onChannelSuccess(channelType, payload => handlers.connected(payload?.accountId)),
    hostEvents.onChannelError(channelType, payload => handlers.failed(reasonOf(payload))),
  ]
  let isCancelled = false
  const started = hostApi.channels
    .startLogin(channelType, withoutUndefined({ accountId, agentId }))
    .catch(error => isCancelled || handlers.notStarted(error))
  const cancel = () => {
    // Not if a newer login has replaced this one: the request could cancel that.
    if (latestLogin === login)
      return hostApi.channels.cancelLogin(channelType, withoutUndefined({ accountId }))
  }
  return () => {
    isCancelled = true
    for (const unsubscribe of unsubscribers) unsubscribe()
    // Waits for the response to the start: before, the host may not know the login yet, and couldn't cancel it.
    started.then(cancel).catch(() => {})
  }
}

const isUrl = (text: unknown): text is string =>
  typeof text === "string" && /^(data:image|https?:\/\/)/.test(text)

/** Returns the URL of the QR code's image: some messengers send one, others only the PNG as base64. */
export function codeImage({ qr, raw }: Partial<ChannelLoginPayloads["qr"]> = {}): string | undefined {
  const image = qr?.trim()
  if (image) return isUrl(image) ? image : `data:image/png;base64,${image}`
  return isUrl(raw) ? raw : undefined
}

const reasonOf = (payload: unknown) =>
  typeof payload === "string"
    ? payload
    : String((payload as { message?: unknown } | null)?.message ?? payload)
