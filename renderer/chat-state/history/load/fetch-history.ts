import { errorMessage } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { sleep } from "../../../core/sleep.ts"
import { useGatewayStore } from "../../../core/stores/gateway.ts"
import { getChat } from "../../chat-store.ts"
import type { ChatMessage } from "../../types.ts"
import { classifyHistoryError } from "./error-kinds.ts"
import {
  historyPageSize,
  historyRequestParams,
  historyRpcTimeout,
  historyStartupRetryDelaysMs,
  shouldRetryHistoryLoad,
} from "./load-rules.ts"
import { isCurrentLoad, loadMemory } from "./load-state.ts"
import { repairTruncatedHistory } from "./truncation.ts"

interface Request {
  key: string
  operation: number
  /**
   * Whether this is the chat's first load on this connection to the gateway, which may still be starting. Never set for
   * a quiet load.
   */
  isCold: boolean
}

interface HistoryResponse {
  messages: ChatMessage[]
  thinkingLevel?: string | null
}

const maxRepeats = 3

/** Returns the latest messages of a chat. Truncated ones are completed. */
export async function fetchHistory(request: Request): Promise<HistoryResponse> {
  const { key, operation } = request
  for (let repeats = 0; ; repeats++) {
    const changes = loadMemory.liveChanges.get(key)
    const response = await requestWithRetries(request)
    // A response lacks what was added to the chat after its request.
    const isOutdated = changes !== loadMemory.liveChanges.get(key)
    if (isOutdated && repeats < maxRepeats && isCurrentLoad(key, operation)) continue
    const messages = await repairTruncatedHistory(key, response.messages, historyPageSize, getChat().messages)
    return { ...response, messages }
  }
}

/** Retries a cold load, since a gateway that has just started may not know its chats yet. */
async function requestWithRetries({ key, operation, isCold }: Request): Promise<HistoryResponse> {
  const delays = isCold ? historyStartupRetryDelaysMs : []
  for (let attempt = 1; ; attempt++) {
    try {
      const params = historyRequestParams(key, historyPageSize)
      const response = (await hostApi.gateway.rpc("chat.history", params, historyRpcTimeout(isCold))) as
        | { messages?: unknown; thinkingLevel?: unknown }
        | undefined
      const thinkingLevel = typeof response?.thinkingLevel === "string" ? response.thinkingLevel : null
      return { messages: Array.isArray(response?.messages) ? response.messages : [], thinkingLevel }
    } catch (error) {
      const { status } = useGatewayStore.getState()
      const errorKind = classifyHistoryError(error)
      const details = { sessionKey: key, gatewayState: status.state, errorKind, error: errorMessage(error) }
      const delay = delays[attempt - 1]
      if (
        delay === undefined ||
        !isCurrentLoad(key, operation) ||
        !shouldRetryHistoryLoad(status, errorKind)
      ) {
        if (isCold && errorKind) console.warn("[chat.history] startup retry exhausted", details)
        throw error
      }
      console.info("[chat.history] startup retry scheduled", { ...details, attempt })
      await sleep(delay)
    }
  }
}
