import type { ChatAdmission } from "../../../../common/chat-admission.ts"
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { errorMessage } from "../../../core/errors.ts"
import { gatewayInstance, isGatewayReady } from "../../../core/gateway-state.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { sleep } from "../../../core/sleep.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { requireSuccess } from "../../../core/stores/require-success.ts"
import { getEffectiveModelRefForSession } from "../../effective-model.ts"

interface Request {
  sessionKey: string
  /** The gateway accepts a message with the same id only once (an idempotency key). */
  id: string
  text: string
  attachments: readonly StagedAttachment[]
}

interface SendResponse {
  admission?: ChatAdmission
}

const sendTimeoutMs = 120_000
const maxRestartMs = 30_000
const recoveryTimeoutMs = 10_000
const pollIntervalMs = 250

/** Whether the request timed out. The message may have arrived nevertheless. */
export const isRequestTimeout = (error: unknown): boolean =>
  errorMessage(error).includes("RPC timeout: chat.send")

const isTransient = (error: unknown): boolean =>
  /RPC timeout: chat\.send|transport disconnected|connection closed/i.test(errorMessage(error))

const isGatewayUnavailable = (error: unknown): boolean =>
  /Gateway (not connected|stopped|reconnecting)|Stale Gateway|Failed to send RPC request/.test(
    errorMessage(error),
  )

/**
 * Sends a message, and waits for the gateway while that restarts. If the gateway already has the message, a retry does
 * no harm.
 */
export async function sendToGateway(request: Request): Promise<SendResponse> {
  // The host itself retries messages with files.
  let canRetry = request.attachments.length === 0
  let deadline: number | undefined
  while (true) {
    try {
      const response = await requestOnConnection(request)
      if (response) return await resumeIfInterrupted(request, response)
      continue
    } catch (error) {
      if (canRetry && isTransient(error)) {
        canRetry = false
        continue
      }
      deadline ??= Date.now() + maxRestartMs
      if (!isGatewayUnavailable(error) || Date.now() >= deadline) throw error
    }
    // The status can be outdated: a gateway that is being stopped still counts as running.
    do {
      await sleep(pollIntervalMs)
    } while (!isGatewayReady(useGatewayStore.getState().status) && Date.now() < deadline)
  }
}

/** Returns undefined if there is a new connection: the gateway won't respond to requests of the old one any more. */
async function requestOnConnection(request: Request): Promise<SendResponse | undefined> {
  const { promise, resolve } = Promise.withResolvers<undefined>()
  const connection = gatewayInstance(useGatewayStore.getState().status)
  const stop = useGatewayStore.subscribe(({ status }) => {
    if (isGatewayReady(status) && gatewayInstance(status) !== connection) resolve(undefined)
  })
  const response = request.attachments.length > 0 ? sendWithMedia(request) : sendText(request)
  return Promise.race([response, promise]).finally(stop)
}

/** Makes the gateway resume a message that it was about to answer when it ended. */
async function resumeIfInterrupted(
  { sessionKey, id }: Request,
  response: SendResponse,
): Promise<SendResponse> {
  if (response.admission?.reason !== "gateway_interrupted") return response
  // The reason stands for an interrupted run. The gateway ignores it today.
  const params = { sessionKey, runId: id, reason: "finalization_stalled" }
  const recovery = await hostApi.gateway.rpc("chat.recover", params, recoveryTimeoutMs)
  return (recovery as { accepted?: boolean } | undefined)?.accepted ? {} : response
}

async function sendText({ sessionKey, id, text }: Request): Promise<SendResponse> {
  const params = { sessionKey, deliver: false, idempotencyKey: id, message: text }
  return ((await hostApi.gateway.rpc("chat.send", params, sendTimeoutMs)) as SendResponse | undefined) ?? {}
}

async function sendWithMedia({ sessionKey, id, text, attachments }: Request): Promise<SendResponse> {
  const paths = attachments.map(({ stagedPath }) => stagedPath)
  console.info("[sendMessage] Media paths:", paths)
  const response = await hostApi.chat.sendWithMedia({
    sessionKey,
    deliver: false,
    idempotencyKey: id,
    message: text || "Process the attached file(s).",
    modelRef: getEffectiveModelRefForSession(sessionKey) ?? undefined,
    media: attachments.map(({ stagedPath: filePath, mimeType, fileName }) => ({
      filePath,
      mimeType,
      fileName,
    })),
  })
  return requireSuccess(response, "Failed to send message").result ?? {}
}
