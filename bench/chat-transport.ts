import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "playwright-core"
import type { HostBridge } from "../common/bridge.ts"
import { until, untilPortIsFree } from "../main/gateway/manager/testing/faults-application.ts"
import { callHost } from "../tests/call-host.ts"
import { startApplication } from "../tests/start-application.ts"
import { startShell } from "../tests/start-shell.ts"
import { spread } from "./measure/compare.ts"
import { countUpdates } from "./measure/count-updates.ts"
import { writeLongSession } from "./measure/long-session.ts"

export const name = "The chat, from the agent to the page"

const runs = 5
const updateCount = 50_000
const messageCount = 5000
const longSession = "agent:main:session-1"

export async function run(): Promise<string> {
  await untilPortIsFree()
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const folder = join(home, "work")
  mkdirSync(folder)
  const control = join(home, "control.json")
  const update = {
    sessionUpdate: "agent_message_chunk",
    messageId: "m1",
    content: { type: "text", text: "word " },
  }
  writeFileSync(control, JSON.stringify({ turns: [[{ repeat: updateCount, steps: [{ update }] }]] }))
  const transcript = writeLongSession(home, longSession, messageCount)

  const application = await startApplication(home, { TESSRO_E2E: "1", BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  try {
    await callHost(page, "gateway", "start")
    let isReady = false
    callHost(page, "gateway", "rpc", { method: "health", timeoutMs: 20_000 }).then(() => {
      isReady = true
    })
    await until("a ready gateway", () => isReady)

    const loads: number[] = []
    const reads: number[] = []
    for (let count = 0; count <= runs; count++) {
      loads.push(await timeLoad(page, folder))
      reads.push(timeRead(transcript))
    }

    const sessionKey = "agent:main:session-2"
    const rates: number[] = []
    for (let count = 0; count < runs; count++) {
      // Loaded for each run, since the page opens its own chat when the list changes.
      await callHost(page, "chat", "loadAcpSession", {
        sessionKey,
        workspaceRoot: folder,
        cwd: folder,
        createIfMissing: true,
      })
      rates.push(
        await countUpdates(page, updateCount, () =>
          callHost(page, "chat", "sendAcpPrompt", { sessionKey, cwd: folder, message: "Go" }),
        ),
      )
    }
    // The first load doesn't count: it starts the agent's process.
    const [ours, baseline] = [loads.slice(1), reads.slice(1)]
    return [
      `chat: session updates per second: ${spread(rates)} against ${spread(await bridgeAlone(update))} by the bridge alone`,
      `chat: load ${messageCount} messages: ${spread(ours)} ms against ${spread(baseline)} ms to read and parse them`,
    ].join("\n")
  } finally {
    await application.quit()
  }
}

/** Runs in the page, so that the time for Playwright's connection doesn't count. */
function timeLoad(page: Page, folder: string): Promise<number> {
  const payload = { sessionKey: longSession, workspaceRoot: folder, cwd: folder }
  return page.evaluate(async load => {
    const begun = performance.now()
    const { tessro } = globalThis as unknown as { tessro: HostBridge }
    const response = await tessro.hostInvoke({
      id: "bench",
      module: "chat",
      action: "loadAcpSession",
      payload: load,
    })
    const updates = response.ok && (response.data as { sessionUpdates?: unknown[] }).sessionUpdates
    if (!updates || updates.length < 5000)
      throw new Error(`Not loaded: ${JSON.stringify(response).slice(0, 500)}`)
    return performance.now() - begun
  }, payload)
}

function timeRead(transcript: string): number {
  const begun = performance.now()
  for (const line of readFileSync(transcript, "utf8").split("\n")) if (line) JSON.parse(line)
  return performance.now() - begun
}

async function bridgeAlone(update: object): Promise<number[]> {
  const shell = await startShell()
  const notification = { sessionId: longSession, update }
  const envelope = { sessionKey: longSession, generation: 1, notification }
  const rates: number[] = []
  for (let count = 0; count < runs; count++) {
    const send = () =>
      shell.run(
        ({ window }, { envelope, updateCount }) => {
          for (let sent = 0; sent < updateCount; sent++)
            window.webContents.send("chat:acp-session-update", envelope)
        },
        { envelope, updateCount },
      )
    rates.push(await countUpdates(shell.page, updateCount, send))
  }
  await shell.end()
  return rates
}
