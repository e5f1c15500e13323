import { Readable, Writable } from "node:stream"
import {
  type AgentContext,
  agent,
  ndJsonStream,
  PROTOCOL_VERSION,
  RequestError,
  type RequestPermissionResponse,
} from "@agentclientprotocol/sdk"
import type { Question } from "../protocol/run-events.ts"
import { connectToGateway, type GatewayLink } from "./gateway-client.ts"

const maxMessageBytes = 256 * 1024 * 1024

/** Working directories by session key, to reopen this child's sessions on a new gateway. */
const folders = new Map<string, string>()

let client: AgentContext
let link: Promise<GatewayLink> | undefined

/** Speaks ACP with the application and relays everything to the gateway, where the runs live. */
export async function acp(): Promise<number> {
  const stream = ndJsonStream(
    Writable.toWeb(process.stdout) as WritableStream<Uint8Array>,
    Readable.toWeb(process.stdin) as ReadableStream<Uint8Array>,
    { maxMessageBytes },
  )
  const connection = agent({ name: "brantlix" })
    .onRequest("initialize", () =>
      withRequestErrors(async () => {
        await gatewayLink()
        return {
          protocolVersion: PROTOCOL_VERSION,
          agentCapabilities: { loadSession: true },
        }
      }),
    )
    .onRequest("session/new", ({ params }) =>
      withRequestErrors(async () => {
        const sessionKey = String(params._meta?.sessionKey ?? `agent:main:session-${Date.now()}`)
        await (await gatewayLink()).call("acp.create", { sessionKey, cwd: params.cwd })
        folders.set(sessionKey, params.cwd)
        return { sessionId: sessionKey }
      }),
    )
    .onRequest("session/load", ({ params: { sessionId, cwd } }) =>
      withRequestErrors(async () => {
        await (await gatewayLink()).call("acp.load", { sessionKey: sessionId, cwd })
        folders.set(sessionId, cwd)
        return {}
      }),
    )
    .onRequest("session/prompt", ({ params: { sessionId, prompt, _meta } }) =>
      withRequestErrors(async () => {
        const { stopReason } = await (await gatewayLink()).call("acp.prompt", {
          sessionKey: sessionId,
          messageId: _meta?.messageId,
          prefixCwd: _meta?.prefixCwd,
          // Image data is left out: images are read from their files for each request to a model.
          prompt: prompt.map(block => (block.type === "image" ? { ...block, data: "" } : block)),
        })
        return { stopReason: stopReason as "end_turn" }
      }),
    )
    .onNotification("session/cancel", ({ params: { sessionId } }) =>
      withRequestErrors(
        async () => void (await (await gatewayLink()).call("acp.cancel", { sessionKey: sessionId })),
      ),
    )
    .connect(stream)
  client = connection.client
  await Promise.race([connection.closed, new Promise(resolve => process.once("disconnect", resolve))])
  return 0
}

/**
 * Converts errors for the ACP library: it would report them as "Internal error", which the application takes for a lost
 * connection.
 */
async function withRequestErrors<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    const { message, code } = error as Error & { code?: string }
    throw new RequestError(-32000, message, code && { code })
  }
}

/** Returns the open connection, or reconnects and reopens the sessions. */
function gatewayLink(): Promise<GatewayLink> {
  link ??= reconnect().catch(error => {
    link = undefined
    throw error
  })
  return link
}

async function reconnect() {
  const onClose = () => {
    link = undefined
  }
  const opened = await connectToGateway({ onEvent: receive, onClose })
  // A session that can't be reopened is opened by its next prompt. If this threw, the open connection would keep
  // relaying events beside the next one.
  for (const [sessionKey, cwd] of folders)
    await opened.call("acp.load", { sessionKey, cwd, silent: true }).catch(() => {})
  return opened
}

function receive(event: string, payload: never) {
  if (event === "acp.update") {
    const { sessionKey, update } = payload as { sessionKey: string; update: object }
    notify("session/update", { sessionId: sessionKey, update })
  }
  if (event === "acp.question") requestPermission(payload).catch(() => {})
  if (event === "acp.exit") process.exit((payload as { code: number }).code)
}

/** Notifies the application. Untyped, since updates can have fields that the library's types lack. */
const notify = (method: string, params: object) => void client.notify<object>(method, params).catch(() => {})

async function requestPermission({
  sessionKey,
  questionId,
  toolCall,
  options,
}: Question & { sessionKey: string }) {
  const { toolCallId, title, kind, input, locations } = toolCall
  const call = { toolCallId, title, kind, rawInput: input, locations: locations.map(path => ({ path })) }
  const response = await client
    .request<RequestPermissionResponse>("session/request_permission", {
      sessionId: sessionKey,
      toolCall: call,
      options,
    })
    .catch(() => undefined)
  const optionId = response?.outcome.outcome === "selected" ? response.outcome.optionId : undefined
  await (await gatewayLink()).call("acp.answer", { questionId, optionId })
}
