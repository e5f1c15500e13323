import { setTimeout as sleep } from "node:timers/promises"
import { afterEach, expect, it } from "vitest"
import { startChat } from "../../chat/acp/testing/faults-chat.ts"
import { allLines, heldReply, lines, shortReply } from "../../chat/acp/testing/faults-turns.ts"

type Chat = Awaited<ReturnType<typeof startChat>>
let chat: Chat | undefined
afterEach(() => chat?.end())

async function openChat(timings: Parameters<typeof startChat>[0]) {
  chat = await startChat(timings)
  await chat.page.load("agent:main:main", true)
  return chat
}

const until = (check: () => unknown) => expect.poll(check, { interval: 5 }).toBeTruthy()

it("a reply is completed before changed settings restart the gateway, once", async () => {
  const { gateway, page, writeControl, letGo } = await openChat({ restartQuiet: 200, restartCooldown: 100 })
  const pids = new Set([gateway.getStatus().pid])
  gateway.on("status", ({ pid }) => pid && pids.add(pid))
  writeControl({ turns: [heldReply] })
  const result = page.prompt("Go")
  await until(() => page.reply.includes("Line 5\n"))
  gateway.debouncedRestart(10)
  await until(() => page.reply.includes("Line 20\n"))
  gateway.scheduleRequiredRestart("another change")
  await gateway.restart("agent_delete")
  await letGo("last lines")
  expect(await result).toEqual({ success: true, generation: page.generation })
  expect(page.reply).toBe(allLines)
  await until(() => pids.size > 1 && gateway.getStatus().gatewayReady)
  writeControl({ turns: [shortReply] })
  expect(await page.ask("And now?")).toMatchObject({ success: true })
  expect(pids.size).toBe(2)
})

it("a run that was already silent before a reconnection postpones a restart, too", async () => {
  const { gateway, writeControl, letGo } = await openChat({ restartQuiet: 200, restartCooldown: 100 })
  const ends: unknown[] = []
  gateway.on("chat:runtime-event", event => {
    if (event.type === "run.ended") ends.push(event.recoveryReason ?? event.status)
  })
  writeControl({ turns: [[{ text: "One moment." }, { hold: "end" }, { text: "Done." }]] })
  const message = { sessionKey: "agent:main:main", message: "Go", idempotencyKey: "from a messenger" }
  await gateway.rpc("chat.send", message)
  await until(() => gateway.getCapabilitySnapshot().runActivity.activeCount)
  expect(await gateway.reconnectGatewayWithoutRestart()).toBe(true)
  await until(() => gateway.getStatus().gatewayReady)
  const { pid } = gateway.getStatus()
  gateway.scheduleRequiredRestart("a changed setting")
  // Without the active run, the gateway would restart in this time.
  await sleep(1000)
  await letGo("end")
  await until(() => gateway.getStatus().pid !== pid)
  expect(ends).toEqual(["gateway_interrupted", "completed"])
})

it("a run that hangs is aborted, and the chat can continue", async () => {
  const timings = { runSweepInterval: 100, runStall: 2000, runRecoveryGrace: 1000 }
  const { page, writeControl } = await openChat(timings)
  const response = { accepted: true, state: "recovering" }
  writeControl({ turns: [[...lines(3), { stall: true }]], methods: { "chat.recover": { response } } })
  expect(await page.prompt("Go")).toMatchObject({ success: true })
  expect(page.reply).toBe("Line 1\nLine 2\nLine 3\n")
  writeControl({ turns: [shortReply] })
  expect(await page.ask("And now?")).toMatchObject({ success: true })
  expect(page.reply).toMatch(/Short answer\.$/)
})

it("a health check names the capability that doesn't respond, and why", async () => {
  const { gateway, writeControl } = await openChat({})
  await until(() => gateway.getStatus().gatewayReady)
  writeControl({ methods: { "channels.status": { delayMs: 1000 } } })
  await expect(gateway.rpc("channels.status", {}, 50)).rejects.toThrow()
  expect(await gateway.checkHealth()).toMatchObject({
    ok: true,
    capabilities: {
      core: { process: "running", transport: "connected", rpcRouter: "ready" },
      brantlixHealth: { state: "healthy", payload: { activeRuns: 0 } },
      brantlixStatus: { state: "healthy" },
      channels: { state: "degraded", error: "RPC timeout: channels.status" },
      memory: { state: "unknown" },
      runActivity: { activeCount: 0 },
    },
  })
})
