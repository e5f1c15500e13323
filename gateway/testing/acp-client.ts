/*
 * Forks the gateway's command line with `acp` and speaks to it as the protocol's client, in
 * newline-delimited JSON over the child's stdin and stdout. If the first `initialize` is refused
 * for lack of pairing, it approves the pending devices with separate commands and tries once more.
 * The caller then gets the child, the growing list of updates and functions that each send one
 * message. Nothing here ends the child: that is left to the caller.
 */
import { fork } from "node:child_process"
import { readFileSync } from "node:fs"
import { Readable, Writable } from "node:stream"
import {
  client,
  ndJsonStream,
  type RequestPermissionRequest,
  type SessionUpdate,
} from "@agentclientprotocol/sdk"
import { gatewayEntry, runCommand } from "./command-line.ts"

/**
 * Starts the gateway's ACP mode and connects to it, as the application does. `answer` returns the id of the option to
 * choose when the agent asks for permission.
 */
export async function startAcp(
  home: string,
  answer: (question: RequestPermissionRequest) => string | Promise<string> = () => "reject",
) {
  // `fork` throws without an "ipc" entry in `stdio`. The empty `execArgv` keeps the child from
  // inheriting the Node flags of the test process.
  const child = fork(gatewayEntry, ["acp"], {
    env: { ...process.env, HOME: home },
    stdio: ["pipe", "pipe", "inherit", "ipc"],
    execArgv: [],
  })
  // Filled in place, in order of arrival and for all sessions together, so a caller that keeps the
  // array also sees later updates.
  const updates: SessionUpdate[] = []
  const { agent } = client({ name: "test" })
    .onNotification("session/update", ({ params }) => void updates.push(params.update))
    .onRequest("session/request_permission", async ({ params }) => ({
      outcome: { outcome: "selected" as const, optionId: await answer(params) },
    }))
    .connect(
      ndJsonStream(Writable.toWeb(child.stdin!), Readable.toWeb(child.stdout!) as ReadableStream<Uint8Array>),
    )

  const initialize = () => agent.request("initialize", { protocolVersion: 1, clientCapabilities: {} })
  await initialize().catch(async error => {
    if (error.message !== "pairing required") throw error
    const pending = JSON.parse(readFileSync(`${home}/.brantlix/devices/pending.json`, "utf8"))
    for (const id of Object.keys(pending)) {
      await runCommand(home, "devices", "approve", id, "--token", "secret", "--timeout", "20000")
    }
    // A second refusal isn't caught, so `startAcp` rejects with it.
    await initialize()
  })

  return {
    child,
    updates,
    create: (sessionKey: string, cwd: string) =>
      agent.request("session/new", { cwd, mcpServers: [], _meta: { sessionKey, prefixCwd: true } }),
    load: (sessionId: string, cwd: string) =>
      agent.request("session/load", { sessionId, cwd, mcpServers: [] }),
    prompt: (sessionId: string, text: string, messageId: string) =>
      agent.request("session/prompt", {
        sessionId,
        prompt: [{ type: "text", text }],
        _meta: { sessionKey: sessionId, prefixCwd: true, messageId },
      }),
    cancel: (sessionId: string) => agent.notify("session/cancel", { sessionId }),
  }
}
