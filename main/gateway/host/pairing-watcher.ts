import { setTimeout as sleep } from "node:timers/promises"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { autoApproveLocalDevices } from "./auto-approve.ts"
import type { PairingGateway } from "./pairing-requests.ts"

const durationMs = 90_000
const intervalMs = 800

let current: AbortController | undefined

/**
 * Approves the gateway's web page and the application's other clients for a while after that page was opened. For other
 * versions of the gateway: the page of the shipped one needs no approval. Replaces the previous watcher.
 */
export function startPairingWatcher(gateway: PairingGateway) {
  current?.abort()
  const own = new AbortController()
  current = own
  watch(gateway, own.signal)
    .catch(error => logger.warn(`[control-ui] Auto-approval watcher failed: ${messageOf(error)}`))
    .finally(() => {
      if (current === own) current = undefined
    })
}

async function watch(gateway: PairingGateway, signal: AbortSignal) {
  const approvedRequestIds = new Set<string>()
  const end = Date.now() + durationMs
  while (!signal.aborted && Date.now() < end) {
    try {
      await autoApproveLocalDevices(gateway, { approvedRequestIds })
    } catch (error) {
      logger.debug(`[control-ui] Pairing poll error: ${messageOf(error)}`)
    }
    await sleep(intervalMs, undefined, { signal, ref: false }).catch(() => {})
  }
}
