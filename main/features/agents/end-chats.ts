import { setTimeout as wait } from "node:timers/promises"
import { isPlainObject } from "../../../common/plain-object.ts"
import { agentSessionKey } from "../../../common/session-keys.ts"
import { logger } from "../../core/logger.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"

type Gateway = Pick<GatewayManager, "isConnected" | "rpc">

const maxWaitMs = 5000
const rpcTimeoutMs = 3000

/** Aborts all runs of an agent, and waits until they have ended or about five seconds have passed. Never rejects. */
export async function endChatsOf(agentId: string, gateway: Gateway): Promise<void> {
  if (!gateway.isConnected()) return
  const prefix = agentSessionKey(agentId.toLowerCase(), "")
  const end = performance.now() + maxWaitMs
  try {
    while (performance.now() < end) {
      const keys = (await runningChats(gateway)).filter(key => key.toLowerCase().startsWith(prefix))
      if (!keys.length) return
      await Promise.all(keys.map(sessionKey => gateway.rpc("chat.abort", { sessionKey }, rpcTimeoutMs)))
      await wait(100)
    }
    logger.warn(`[agents] Agent "${agentId}" still has active runs after its deletion`)
  } catch (error) {
    logger.warn(`[agents] Failed to end the chats of agent "${agentId}":`, error)
  }
}

async function runningChats(gateway: Gateway): Promise<string[]> {
  const response = await gateway.rpc("sessions.list", {}, rpcTimeoutMs)
  const sessions = isPlainObject(response) && Array.isArray(response.sessions) ? response.sessions : []
  return sessions.flatMap(session =>
    isPlainObject(session) && session.hasActiveRun === true ? [String(session.key)] : [],
  )
}
