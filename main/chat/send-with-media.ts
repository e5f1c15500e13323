import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import type { ChatMediaItem } from "../../common/file-refs.ts"
import type { SendWithMediaResult } from "../../common/host/chat.ts"
import { isPlainObject } from "../../common/plain-object.ts"
import { isDriveResponsive } from "../core/files/network-drives.ts"
import { logger } from "../core/logger.ts"
import { maskSecrets } from "../core/mask-secrets.ts"
import { textOf } from "../core/text-of.ts"
import type { GatewayManager } from "../gateway/manager/gateway-manager.ts"
import { parseChatAdmission } from "../gateway/protocol/chat-admission.ts"
import { removeOriginalName, storeOriginalName } from "./attachments/original-names.ts"
import type { ComposedMessage, ComposeMediaMessage } from "./compose-message.ts"
import { describableMediaTypes, inlineImageTypes } from "./media-items.ts"
import { fitIntoMessage } from "./message-size-limit.ts"

const timeoutMs = 120_000

interface Parts {
  gateway: Pick<GatewayManager, "rpc">
  composeMediaMessage: ComposeMediaMessage
}

interface Attachment {
  /** The file's content in Base64. Either this or `filePath` is set. */
  content?: string
  filePath?: string
  mimeType: string
  fileName: string
}

/** Sends a prompt and its attachments through the gateway's own chat. */
export async function sendWithMedia(parts: Parts, payload: unknown): Promise<SendWithMediaResult> {
  const { sessionKey, idempotencyKey, message, modelRef, media, deliver } = isPlainObject(payload)
    ? payload
    : {}
  if (!isString(sessionKey) || !sessionKey || !isString(idempotencyKey) || !idempotencyKey) {
    return { success: false, error: "Invalid chat send payload" }
  }
  try {
    const composed = await parts.composeMediaMessage({
      sessionKey,
      message: isString(message) ? message : "",
      ...(isString(modelRef) && { modelRef }),
      media,
    })
    const { text, attachments, fileRefs } = await addMedia(composed)
    // Only counts: users send the end of the log to others with their diagnostics, so it mustn't contain their messages
    // and file names.
    log(`Sending: ${text.length} characters, attachments=${attachments.length}, fileRefs=${fileRefs.length}`)
    const response = await callWithRetry(parts.gateway, {
      sessionKey,
      message: text,
      deliver: deliver ?? false,
      idempotencyKey,
      ...(attachments.length > 0 && { attachments }),
    })
    log(`RPC result: ${JSON.stringify(response)}`)
    for (const item of composed.media)
      await removeOriginalName(item).catch(error =>
        log(`A stored name could not be removed: ${textOf(error)}`),
      )
    return { success: true, ...(isPlainObject(response) && { result: acceptedRun(response) }) }
  } catch (error) {
    const text = maskSecrets(textOf(error))
    logger.error(`[chat:sendWithMedia] Error: ${text}`)
    return { success: false, error: text }
  }
}

const isString = (value: unknown): value is string => typeof value === "string"
const log = (text: string) => logger.info(`[chat:sendWithMedia] ${maskSecrets(text)}`)

/**
 * Names every file in the text, so that tools can open it, and attaches images, with their content if that fits. A
 * message that already describes its files stays as it is.
 */
async function addMedia({ mode, message, media }: ComposedMessage) {
  const attachments: Attachment[] = []
  const fileRefs: string[] = []
  const isImage = ({ mimeType }: ChatMediaItem) => inlineImageTypes.has(mimeType)
  const withContent = mode === "native" && (await fitIntoMessage(media.filter(isImage)))
  for (const item of media) {
    const { filePath, fileName, mimeType } = item
    // An attached folder isn't a copy, and its network drive may be unreachable.
    const exists = (await isDriveResponsive(filePath)) && existsSync(filePath)
    const isVision = describableMediaTypes.has(mimeType)
    log(`Processing file: ${mimeType}, path: ${filePath}, exists: ${exists}, isVision: ${isVision}`)
    if (mode !== "native") continue
    fileRefs.push(`[media attached: ${filePath} (${mimeType}) | ${filePath}]`)
    if (!isImage(item)) {
      await storeOriginalName(item).catch(error =>
        log(`The name of ${filePath} could not be stored: ${textOf(error)}`),
      )
      continue
    }
    if (!withContent) {
      attachments.push({ filePath, mimeType, fileName })
      continue
    }
    const bytes = await readFile(filePath)
    const content = bytes.toString("base64")
    log(`Read ${bytes.length} bytes, base64 length: ${content.length}`)
    attachments.push({ content, mimeType, fileName })
  }
  const text = [message, fileRefs.join("\n")].filter(Boolean).join("\n\n")
  return { text, attachments, fileRefs }
}

const isTransientChatSendError = (error: unknown) =>
  /RPC timeout: chat\.send|transport disconnected|connection closed/i.test(textOf(error))

/** Retries once after a transient error. The gateway recognises a prompt that it already has by the idempotency key. */
async function callWithRetry(gateway: Parts["gateway"], params: object): Promise<unknown> {
  try {
    return await gateway.rpc("chat.send", params, timeoutMs)
  } catch (error) {
    if (!isTransientChatSendError(error)) throw error
    return gateway.rpc("chat.send", params, timeoutMs)
  }
}

function acceptedRun({ runId, status, admission }: Record<string, unknown>) {
  const valid = parseChatAdmission(admission)
  return {
    ...(isString(runId) && { runId }),
    ...(isString(status) && { status }),
    ...(valid && { admission: valid }),
  }
}
