import { type ChildProcess, fork } from "node:child_process"
import { once } from "node:events"
import { readdirSync, readFileSync } from "node:fs"
import { connect } from "node:net"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import type { GatewayStatus } from "../../../../common/gateway-status.ts"
import { gatewayPort as port } from "../gateway-port.ts"
import type { HostCommand } from "./faults-host.ts"

/** A little less than the timeout of a test, so that the error names what was missing. */
const waitLimitMs = 50_000

/** Polls a condition instead of waiting for a fixed time: on a busy machine it only takes longer. */
export async function until(what: string, check: () => boolean | Promise<boolean>): Promise<void> {
  for (const end = Date.now() + waitLimitMs; Date.now() < end; await sleep(25)) if (await check()) return
  throw new Error(`Waited in vain for: ${what}`)
}

/** The first start would end whatever listens on the port. A killed process keeps its port for a moment. */
export const untilPortIsFree = () =>
  until(`port ${port} (perhaps your own Tessro has it)`, async () => !(await isPortTaken()))

async function isPortTaken(): Promise<boolean> {
  const socket = connect(port, "127.0.0.1")
  try {
    await once(socket, "connect")
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/** The application to which a fault happens, with its own home folder. */
export class Application {
  readonly home: string
  readonly #process: ChildProcess
  readonly #pendingCommands = new Map<number, PromiseWithResolvers<void>>()
  /** All of its output, to explain a failed test. */
  log = ""
  #lastId = 0
  /** All reported statuses, the latest last. */
  readonly statuses: GatewayStatus[] = [{ state: "stopped", port }]

  constructor(home: string) {
    this.home = home
    const env = { ...process.env, HOME: home, TESSRO_USER_DATA_DIR: join(home, "data") }
    this.#process = fork(join(import.meta.dirname, "faults-host.ts"), { env, execArgv: [], silent: true })
    for (const output of [this.#process.stdout, this.#process.stderr]) {
      output?.on("data", text => {
        this.log += text
      })
    }
    this.#process.once("exit", () => {
      for (const pending of this.#pendingCommands.values())
        pending.reject(new Error("The application has ended"))
    })
    this.#process.on("message", (message: { id?: number; error?: string; status?: GatewayStatus }) => {
      if (message.status) this.statuses.push(message.status)
      const pending = message.id && this.#pendingCommands.get(message.id)
      if (!pending) return
      this.#pendingCommands.delete(message.id!)
      if (message.error) pending.reject(new Error(message.error))
      else pending.resolve()
    })
  }

  get status() {
    return this.statuses.at(-1)!
  }

  run(command: HostCommand): Promise<void> {
    this.#lastId += 1
    const pending = Promise.withResolvers<void>()
    this.#pendingCommands.set(this.#lastId, pending)
    this.#process.send({ id: this.#lastId, command })
    return pending.promise
  }

  signal(signal: NodeJS.Signals) {
    this.#process.kill(signal)
  }

  async quit() {
    const exit = once(this.#process, "exit")
    this.#process.send({ id: 0, command: "quit" satisfies HostCommand })
    await exit
  }

  /** Resolves with the first status that fulfils the condition, beginning with the current one. */
  untilStatus(what: string, check: (status: GatewayStatus) => unknown): Promise<GatewayStatus> {
    if (check(this.status)) return Promise.resolve(this.status)
    return new Promise((resolve, reject) => {
      const finish = (status?: GatewayStatus) => {
        clearTimeout(timer)
        this.#process.off("message", look)
        if (status) resolve(status)
        else reject(new Error(`Waited in vain for: ${what}`))
      }
      const look = ({ status }: { status?: GatewayStatus }) => {
        if (status && check(status)) finish(status)
      }
      const timer = setTimeout(finish, waitLimitMs)
      this.#process.on("message", look)
    })
  }

  untilReady(otherThan?: number) {
    return this.untilStatus(
      "a ready gateway",
      ({ state, gatewayReady, pid }) => state === "running" && gatewayReady && pid !== otherThan,
    )
  }

  async startGateway() {
    await this.run("start")
    const { pid, connectedAt } = await this.untilReady()
    return { pid: pid!, connectedAt }
  }

  /** Returns the gateway processes of this home folder, without zombies. */
  gatewayPids(): number[] {
    return readdirSync("/proc")
      .map(Number)
      .filter(pid => pid > 0 && isGatewayOf(this.home, pid))
  }

  async end() {
    this.signal("SIGKILL")
    for (const pid of this.gatewayPids()) process.kill(pid, "SIGKILL")
    await until("the end of all processes", () => this.gatewayPids().length === 0)
  }
}

function isGatewayOf(home: string, pid: number) {
  const read = (file: string) => readFileSync(`/proc/${pid}/${file}`, "utf8")
  try {
    const isGateway = /brantlix\.mjs.gateway./.test(read("cmdline"))
    return (
      isGateway &&
      read("environ").split("\0").includes(`HOME=${home}`) &&
      !/^State:\s+Z/m.test(read("status"))
    )
  } catch {
    return false
  }
}
