import { AttachmentError } from "./attachment-error.ts"

const localHosts = ["localhost", "127.0.0.1", "[::1]"]

/** Parses the URL under which the gateway offers a file that it sends. Returns undefined for any other text. */
export function parseOutgoingMediaUrl(uri: string): { attachmentId: string; sessionKey: string } | undefined {
  const url = URL.parse(uri.startsWith("/") ? `http://localhost${uri}` : uri)
  if (!url || !/^https?:$/.test(url.protocol) || !localHosts.includes(url.hostname)) return undefined
  if (url.username || url.password) throw new AttachmentError("unsafeUrl")

  const parts = url.pathname.split("/")
  const [, api, chat, media, outgoing, session = "", id = "", full] = parts
  const frame = [api, chat, media, outgoing, full].join("/")
  if (parts.length !== 8 || frame !== "api/chat/media/outgoing/full") return undefined
  const [sessionKey, attachmentId] = [session, id].map(decodedPart)
  if (!sessionKey || !/^[A-Za-z0-9._-]+$/.test(attachmentId!)) throw new AttachmentError("invalidReference")
  return { attachmentId: attachmentId!, sessionKey }
}

function decodedPart(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    throw new AttachmentError("invalidReference")
  }
}
