import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { beforeAll, expect, it } from "vitest"
import { Application, until, untilPortIsFree } from "./testing/faults-application.ts"

beforeAll(untilPortIsFree)

type Fault = (application: Application) => Promise<void>

const noGatewayLeft = (application: Application) =>
  until("no gateway process", () => application.gatewayPids().length === 0)

const faults: Record<string, Fault> = {
  async "a killed gateway is replaced"(application) {
    const { pid } = await application.startGateway()
    process.kill(pid, "SIGKILL")
    const after = await application.untilReady(pid)
    expect(application.gatewayPids()).toEqual([after.pid])
  },

  async "a hung gateway is replaced"(application) {
    const { pid } = await application.startGateway()
    process.kill(pid, "SIGSTOP")
    const after = await application.untilReady(pid)
    expect(application.gatewayPids()).toEqual([after.pid])
  },

  async "after a lost connection, the application reconnects to the same gateway"(application) {
    const { pid, connectedAt } = await application.startGateway()
    await application.run("cutConnection")
    await application.untilStatus("a new connection", status => (status.connectedAt ?? 0) > connectedAt!)
    expect((await application.untilReady()).pid).toBe(pid)
  },

  async "the connection survives the machine's sleep"(application) {
    const { pid, connectedAt } = await application.startGateway()
    const reported = application.statuses.length
    application.signal("SIGSTOP")
    process.kill(pid, "SIGSTOP")
    await sleep(3500)
    process.kill(pid, "SIGCONT")
    application.signal("SIGCONT")
    await sleep(5500)
    await application.run("health")
    expect(application.statuses.slice(reported)).toEqual([])
    expect(application.status).toMatchObject({ pid, connectedAt, state: "running" })
  },

  async "the gateway starts with a corrupt configuration, whose text is kept"(application) {
    await application.startGateway()
    await application.run("stop")
    const folder = join(application.home, ".brantlix")
    const config = readFileSync(join(folder, "brantlix.json"), "utf8")
    const damaged = config.slice(0, config.length / 2)
    writeFileSync(join(folder, "brantlix.json"), damaged)
    await application.startGateway()
    const kept = readdirSync(folder, { withFileTypes: true })
      .filter(entry => entry.isFile())
      .map(entry => readFileSync(join(folder, entry.name), "utf8"))
    expect(kept).toContain(damaged)
  },

  async "a stop at any moment of a start leaves no gateway process"(application) {
    await application.run("prepareSlowly")
    for (const delay of [0, 40, 100, 200, 250, 300, 450, 600, 900]) {
      const start = application.run("start")
      await sleep(delay)
      await application.run("stop")
      await start
      expect(application.status.state).toBe("stopped")
      expect(application.gatewayPids()).toEqual([])
    }
  },

  async "a start right after a stop takes effect"(application) {
    const { pid } = await application.startGateway()
    const stop = application.run("stop")
    await application.run("start")
    await stop
    await application.untilReady(pid)
    const early = application.run("stop")
    const late = application.run("start")
    await Promise.all([early, late])
    await application.untilReady()
  },

  async "the gateway ends when the application is killed"(application) {
    await application.startGateway()
    application.signal("SIGKILL")
    await noGatewayLeft(application)
  },

  async "a hung gateway is killed when the application quits"(application) {
    const { pid } = await application.startGateway()
    process.kill(pid, "SIGSTOP")
    await application.quit()
    await noGatewayLeft(application)
  },

  async "another application's gateway isn't stopped, and its port is used once it is free"(application) {
    const { pid } = await application.startGateway()
    const other = new Application(`${application.home}-other`)
    try {
      await expect(other.run("start")).rejects.toThrow(`home folder ${application.home})`)
      expect(other.status.error).toContain("Another Tessro")
      await application.run("health")
      expect(application.status).toMatchObject({ pid, state: "running" })
      await application.run("stop")
      await other.untilReady()
    } finally {
      await other.end()
      rmSync(other.home, { recursive: true, force: true })
    }
  },

  async "a changed configuration is reloaded without a restart"(application) {
    const { pid, connectedAt } = await application.startGateway()
    await application.run("reload")
    await application.run("health")
    expect(application.status).toMatchObject({ pid, connectedAt, state: "running" })
  },
}

it.for(Object.entries(faults))("%s", async ([, happen], { onTestFailed, onTestFinished }) => {
  const home = mkdtempSync(join(tmpdir(), "tessro-faults-"))
  const application = new Application(home)
  onTestFailed(() => console.log(application.log))
  onTestFinished(async () => {
    await application.end()
    rmSync(home, { recursive: true, force: true })
  })
  await happen(application)
})
