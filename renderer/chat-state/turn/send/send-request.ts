import type { ChatAdmission } from "../../../../common/chat-admission.ts"
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { succeeded } from "../../../core/stores/succeeded.ts"
import { getEffectiveModelRefForSession } from "../../effective-model.ts"

interface Request {
  sessionKey: string
  /** The gateway takes a message with the same id only once. */
  id: string
  text: string
  attachments: readonly StagedAttachment[]
}

interface Answer {
  admission?: ChatAdmission
}

const longestWaitMs = 120_000

/** The message may have arrived all the same. */
export const isRequestLate = (error: unknown): boolean =>
  errorMessage(error).includes("RPC timeout: chat.send")

const isWorthRepeating = (error: unknown): boolean =>
  /RPC timeout: chat\.send|transport disconnected|connection closed/i.test(errorMessage(error))

export async function sendToGateway({ sessionKey, id, text, attachments }: Request): Promise<Answer> {
  const request = { sessionKey, deliver: false, idempotencyKey: id }
  if (attachments.length > 0) {
    const paths = attachments.map(({ stagedPath }) => stagedPath)
    console.info("[sendMessage] Media paths:", paths)
    const answer = await hostApi.chat.sendWithMedia({
      ...request,
      message: text || "Process the attached file(s).",
      modelRef: getEffectiveModelRefForSession(sessionKey) ?? undefined,
      media: attachments.map(({ stagedPath: filePath, mimeType, fileName }) => ({
        filePath,
        mimeType,
        fileName,
      })),
    })
    return succeeded(answer, "Failed to send message").result ?? {}
  }
  const send = () =>
    hostApi.gateway.rpc("chat.send", { ...request, message: text }, longestWaitMs) as Promise<Answer>
  try {
    return (await send()) ?? {}
  } catch (error) {
    if (!isWorthRepeating(error)) throw error
    return (await send()) ?? {}
  }
}
