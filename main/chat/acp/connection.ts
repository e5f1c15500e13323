import { messageOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { type AcpLink, type AcpState, traceAcp } from "./acp-state.ts"
import { approveLocalDeviceRequests, waitForGatewayReady } from "./gateway-ready.ts"

/**
 * Returns the connection to the agent, and creates it if there is none. Concurrent calls share the same attempt. Waits
 * for the gateway first, since anything that is sent before would be lost. `assertWanted` can end this wait by
 * throwing.
 */
export async function ensureConnection(acp: AcpState, assertWanted?: () => void): Promise<AcpLink> {
  await waitForGatewayReady(acp, assertWanted)
  if (acp.link?.isInitialized) return acp.link
  acp.initializing ??= initialize(acp).finally(() => {
    acp.initializing = undefined
  })
  return acp.initializing
}

async function initialize(acp: AcpState): Promise<AcpLink> {
  await approveLocalDeviceRequests(acp.gateway)
  try {
    return await initializeOnce(acp, 1)
  } catch (error) {
    // Normal on a new machine: this attempt has put the agent on the list of devices that wait for approval.
    acpLog.info(
      `ACP connect failed on attempt 1; auto-approving local device requests and retrying: ${messageOf(error)}`,
    )
  }
  await approveLocalDeviceRequests(acp.gateway)
  return initializeOnce(acp, 2)
}

async function initializeOnce(acp: AcpState, attempt: number): Promise<AcpLink> {
  // Imported on first use: the protocol's SDK takes 100 ms to load, which would delay the application's start.
  const { initializeAgent, startAgent } = await import("./start-agent.ts")
  if (acp.isClosed) throw new Error("The application is closing")
  acp.link ??= startAgent(acp)
  const { link } = acp
  traceAcp(acp, "connection/initialize:start", { details: { attempt } })
  const { agentCapabilities, protocolVersion } = await initializeAgent(link)
  if (acp.link !== link) throw new Error("ACP connection closed during initialization")
  if (agentCapabilities?.loadSession !== true) {
    const details = { reason: "missing-loadSession-capability" }
    traceAcp(acp, "connection/initialize:failed", { details })
    throw new Error("ACP agent does not support session/load")
  }
  link.isInitialized = true
  traceAcp(acp, "connection/initialize:success", { details: { protocolVersion, attempt } })
  return link
}
