import type { ChildProcess } from "node:child_process"
import { setTimeout as sleep } from "node:timers/promises"
import {
  client,
  type InitializeResponse,
  PROTOCOL_VERSION,
  type RequestPermissionRequest,
  type RequestPermissionResponse,
} from "@agentclientprotocol/sdk"
import { textOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { type AcpLink, type AcpState, traceAcp } from "./acp-state.ts"
import { endChild, exitOf, forkAcpChild } from "./agent-process.ts"
import { startPendingRecoveries } from "./gateway-ready.ts"
import { openMessageStream } from "./message-stream.ts"
import { cancelQuestions, requestPermission } from "./permissions.ts"
import { receiveUpdate } from "./session-updates.ts"

/** Starts the agent's process, and connects to it. */
export function startAgent(acp: AcpState): AcpLink {
  const child = forkAcpChild()
  const { stdin, stdout, stderr } = child
  if (!stdin || !stdout || !stderr) {
    child.kill()
    throw new Error("ACP process did not expose stdio pipes")
  }
  stderr.setEncoding("utf8").on("data", (text: string) => {
    if (text.trimEnd()) acpLog.info(text.trimEnd())
  })
  const connection = client({ name: "tessro" })
    .onRequest<RequestPermissionRequest, RequestPermissionResponse>(
      "session/request_permission",
      // The SDK's own validation would reject options of a kind that it doesn't know.
      params => params as RequestPermissionRequest,
      ({ params }) => requestPermission(acp, params),
    )
    .connect(openMessageStream(stdin, stdout, params => receiveUpdate(acp, params)))
  const link: AcpLink = { child, connection, isInitialized: false, opened: new Map() }
  // This event comes before pending calls fail, so nobody uses the closed connection any more.
  connection.signal.addEventListener("abort", () => dropLink(acp, link), { once: true })
  closeWithChild(child, () => connection.close())
  return link
}

export async function initializeAgent({ child, connection }: AcpLink): Promise<InitializeResponse> {
  try {
    return await connection.agent.request("initialize", {
      protocolVersion: PROTOCOL_VERSION,
      clientCapabilities: {},
    })
  } catch (error) {
    if (!connection.signal.aborted) throw error
    // The child ends with its connection, and its exit code says more than the error.
    throw new Error(`ACP process exited with code ${await exitOf(child)}`)
  }
}

const outputGraceMs = 1000

/**
 * Closes the connection after the child has exited. Normally, the connection closes automatically at the end of the
 * output, when all of it has been read.
 */
function closeWithChild(child: ChildProcess, close: () => void): void {
  child.on("error", () => child.pid === undefined && close())
  child.on("exit", async code => {
    acpLog.info(`ACP process exited with code ${code}`)
    // Another process that the child has started may keep the output open.
    await sleep(outputGraceMs, undefined, { ref: false })
    close()
  })
}

function dropLink(acp: AcpState, link: AcpLink): void {
  endChild(link.child).catch(error => acpLog.error(`The ACP process could not be ended: ${textOf(error)}`))
  if (acp.link !== link) return
  acp.link = undefined
  const prompts = [...acp.livePrompts.values()]
  const pendingPermissionCount = prompts.reduce((sum, { questions }) => sum + questions.size, 0)
  traceAcp(acp, "connection/dropped", { details: { pendingPermissionCount } })
  acp.livePrompts.clear()
  prompts.forEach(cancelQuestions)
  acp.recovery.markConnectionLost(new Error("ACP connection closed"))
  startPendingRecoveries(acp)
}
