import type { ChatAdmission } from "../../../../common/chat-admission.ts"
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { errorMessage } from "../../../core/errors.ts"
import { isGatewayReady } from "../../../core/gateway-state.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { pause } from "../../../core/pause.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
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
const longestRestartMs = 30_000
const pauseMs = 250

/** The message may have arrived all the same. */
export const isRequestLate = (error: unknown): boolean =>
  errorMessage(error).includes("RPC timeout: chat.send")

const isWorthRepeating = (error: unknown): boolean =>
  /RPC timeout: chat\.send|transport disconnected|connection closed/i.test(errorMessage(error))

const isGatewayAway = (error: unknown): boolean =>
  /Gateway not connected|Gateway stopped|Failed to send RPC request/.test(errorMessage(error))

/** While the gateway restarts, a message waits for it. */
export async function sendToGateway(request: Request): Promise<Answer> {
  const deadline = Date.now() + longestRestartMs
  while (true) {
    try {
      return await (request.attachments.length > 0 ? sendWithMedia(request) : sendText(request))
    } catch (error) {
      if (!isGatewayAway(error) || Date.now() >= deadline) throw error
    }
    // The status can be behind: a gateway that is being stopped still counts as running.
    do await pause(pauseMs)
    while (!isGatewayReady(useGatewayStore.getState().status) && Date.now() < deadline)
  }
}

async function sendText({ sessionKey, id, text }: Request): Promise<Answer> {
  const params = { sessionKey, deliver: false, idempotencyKey: id, message: text }
  const send = () => hostApi.gateway.rpc("chat.send", params, longestWaitMs) as Promise<Answer>
  try {
    return (await send()) ?? {}
  } catch (error) {
    if (!isWorthRepeating(error)) throw error
    return (await send()) ?? {}
  }
}

async function sendWithMedia({ sessionKey, id, text, attachments }: Request): Promise<Answer> {
  const paths = attachments.map(({ stagedPath }) => stagedPath)
  console.info("[sendMessage] Media paths:", paths)
  const answer = await hostApi.chat.sendWithMedia({
    ...{ sessionKey, deliver: false, idempotencyKey: id },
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
