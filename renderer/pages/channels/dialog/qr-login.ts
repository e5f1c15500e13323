import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { hostEvents } from "../../../core/host/host-events.ts"
import { given } from "../../../core/host/methods.ts"

interface Account {
  channelType: string
  accountId?: string
  agentId?: string
}

interface Heard {
  code: (image: string) => void
  connected: (accountId?: string) => void
  /** The service says no. */
  refused: (reason: string) => void
  /** There is no login at all. */
  notStarted: (error: unknown) => void
}

let newest: object | undefined

/** Lets a phone link this account by a code. Answers how that is given up. */
export function startQrLogin({ channelType, accountId, agentId }: Account, heard: Heard): () => void {
  const login = {}
  newest = login
  const ends = [
    hostEvents.onChannelQr(channelType, payload => {
      const image = codeImage(payload)
      if (image) heard.code(image)
    }),
    hostEvents.onChannelSuccess(channelType, payload => heard.connected(payload?.accountId)),
    hostEvents.onChannelError(channelType, payload => heard.refused(reasonOf(payload))),
  ]
  const started = hostApi.channels.startLogin(channelType, given({ accountId, agentId }))
  const answered = started.then(() => {}, heard.notStarted)
  const cancel = () => {
    // A newer one has taken its place already.
    if (newest === login) return hostApi.channels.cancelLogin(channelType, given({ accountId }))
  }
  return () => {
    for (const end of ends) end()
    // What still gets ready can't be cancelled yet.
    answered.then(cancel).catch(() => {})
  }
}

const isAddress = (text: unknown): text is string =>
  typeof text === "string" && /^(data:image|https?:\/\/)/.test(text)

/** Some messengers send a picture's address, others the bare PNG. */
export function codeImage({ qr, raw }: Partial<ChannelLoginPayloads["qr"]> = {}): string | undefined {
  const image = qr?.trim()
  if (image) return isAddress(image) ? image : `data:image/png;base64,${image}`
  return isAddress(raw) ? raw : undefined
}

const reasonOf = (payload: unknown) =>
  typeof payload === "string"
    ? payload
    : String((payload as { message?: unknown } | null)?.message ?? payload)
