import { messageOf } from "../../core/text-of.ts"
import { approveLocalDeviceRequests, waitForGatewayReady } from "./gateway-ready.ts"
import { acpLog } from "./log.ts"
import { type AcpLink, type AcpState, traceAcp } from "./state.ts"

/**
 * The connection to the agent, once the gateway behind it is there: what is sent before would be lost. Whoever asks
 * while it is being made waits for the same one. `assertWanted` can end the wait for the gateway by throwing.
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
    // The normal way on a new machine: the first try is what puts the agent on the list of waiting devices.
    acpLog.info(
      `ACP connect failed on attempt 1; auto-approving local device requests and retrying: ${messageOf(error)}`,
    )
  }
  await approveLocalDeviceRequests(acp.gateway)
  return initializeOnce(acp, 2)
}

async function initializeOnce(acp: AcpState, attempt: number): Promise<AcpLink> {
  // The protocol's library takes a tenth of a second to load, which the start of the application has no time for.
  const { greetAgent, openLink } = await import("./start-agent.ts")
  if (acp.isClosed) throw new Error("The application is closing")
  acp.link ??= openLink(acp)
  const { link } = acp
  traceAcp(acp, "connection/initialize:start", { details: { attempt } })
  const { agentCapabilities, protocolVersion } = await greetAgent(link)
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
