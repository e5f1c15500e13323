import { existsSync, readFileSync } from "node:fs"
import { afterAll, expect, test, vi } from "vitest"
import { startGateway, type TestGateway } from "../../../gateway/testing/gateway.ts"
import { createAgentsHostService } from "./agents-service.ts"

let gateway: TestGateway
afterAll(() => gateway?.remove())

test("deleting a working agent stops its commands, and its folders aren't recreated", async () => {
  const command = "echo $$ > pid; sleep 300"
  gateway = await startGateway({
    config: {
      agents: { list: [{ id: "main" }, { id: "Research" }] },
      tools: { exec: { security: "full", ask: "off" } },
    },
    turns: [[{ tool: { name: "exec", input: { command } } }]],
  })
  const { path, call, until } = gateway
  vi.stubEnv("HOME", gateway.home)
  vi.stubEnv("BRANTLIX_STATE_DIR", "")
  const commandOf = async (agentId: string, folder: string) => {
    const sessionKey = `agent:${agentId}:main`
    await call("chat.send", { sessionKey, message: "Go", idempotencyKey: agentId })
    const file = path(folder, "pid")
    return Number(await until(() => existsSync(file) && readFileSync(file, "utf8").trim(), file))
  }
  const kept = await commandOf("main", "workspace")
  const ended = await commandOf("research", "workspace-Research")

  const host = createAgentsHostService({
    getStatus: () => ({ state: "running" }) as never,
    isConnected: () => true,
    debouncedReload() {},
    debouncedRestart() {},
    restart: async () => {},
    rpc: (method, params) => call(method, params as object),
  })
  await host.delete({ id: "research" })
  await until(() => !isRunning(ended), "the end of the command")
  expect(isRunning(kept)).toBe(true)
  await gateway.end()
  expect([path("agents", "research"), path("workspace-Research")].filter(existsSync)).toEqual([])
})

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
