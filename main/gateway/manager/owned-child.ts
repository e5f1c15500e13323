import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { buildGatewayLaunchContext } from "../launch/launch-context.ts"
import { unloadLaunchdService } from "../process/launchd-service.ts"
import { spawnGatewayProcess } from "../process/spawn-gateway.ts"
import { forceKillProcessTree, stopProcessTree } from "../process/stop-process-tree.ts"
import { createStderrLogger, StartupStderr } from "./stderr-log.ts"

interface ChildHooks {
  /** Runs before any of the gateway's files is changed. If it fails, so does the launch. */
  beforeLaunch?: () => Promise<void>
  /** Returns false once the gateway is to be stopped, so that its exit is expected. */
  isWanted(): boolean
  onSpawn(pid: number): void
  onExit(code: number | null): void
}

/**
 * The gateway process that the application has started. Events of an older process, which may exit late, are ignored.
 */
export class OwnedChild {
  readonly stderr = new StartupStderr()
  readonly #hooks: ChildHooks
  #current: UtilityProcess | undefined
  #exitCode: number | null = null
  #exited = false
  #spawnSummary: string | undefined

  constructor(hooks: ChildHooks) {
    this.#hooks = hooks
  }

  /** Undefined if no process is running. */
  get pid() {
    return this.#current?.pid
  }
  get exitCode() {
    return this.#exitCode
  }
  get hasExited() {
    return this.#exited
  }
  get spawnSummary() {
    return this.#spawnSummary
  }

  nextOutput() {
    return new Promise(resolve => this.#current?.stdout?.once("data", resolve))
  }

  forgetSpawnSummary() {
    this.#spawnSummary = undefined
  }

  /** `assertWanted` throws if a stop came in between. The new process is then ended. */
  async start(port: number, assertWanted: () => void) {
    const launchContext = await buildGatewayLaunchContext(port, this.#hooks)
    await unloadLaunchdService()
    assertWanted()
    this.#exitCode = null
    this.#exited = false
    const logLine = createStderrLogger()
    const { child, lastSpawnSummary } = await spawnGatewayProcess({
      port,
      launchContext,
      sanitizeSpawnArgs,
      getShouldReconnect: this.#hooks.isWanted,
      onChild: child => {
        this.#current = child
      },
      onSpawn: this.#hooks.onSpawn,
      onStderrLine: (line, child) => {
        if (child === this.#current) this.stderr.append(line)
        logLine(line)
      },
      onExit: (child, code) => {
        if (this.#release(child, code)) this.#hooks.onExit(code)
      },
      onError: (_error, child) => this.#release(child, null),
    })
    this.#spawnSummary = lastSpawnSummary
    logger.debug(`Gateway manager now owns process pid=${child.pid ?? "unknown"}`)
    try {
      assertWanted()
    } catch (superseded) {
      await stopProcessTree(child)
      throw superseded
    }
  }

  async stop(gracefulTimeoutMs = 0) {
    const child = this.#current
    if (!child) return
    await stopProcessTree(child, { gracefulTimeoutMs })
    if (this.#current === child) this.#current = undefined
  }

  /** Kills the process before the call returns, for an application that is about to exit. */
  kill() {
    if (!this.#current) return false
    forceKillProcessTree(this.#current)
    this.#current = undefined
    return true
  }

  #release(child: UtilityProcess, code: number | null) {
    if (child !== this.#current) return false
    this.#current = undefined
    this.#exitCode = code
    this.#exited = true
    return true
  }
}

/** Removes the token from the gateway's arguments, for log lines. */
function sanitizeSpawnArgs(args: string[]): string[] {
  const secretAt = args.indexOf("--token") + 1
  return args.map((arg, at) => (secretAt > 0 && at === secretAt ? "[redacted]" : arg))
}
