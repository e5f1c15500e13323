import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { addFetchPatch } from "../launch/fetch-patch.ts"
import type { GatewayLaunchContext } from "../launch/types.ts"
import { spawnNodeEntry } from "./node-entry.ts"
import { ownerVariable } from "./other-tessro.ts"

interface SpawnGatewayOptions {
  port: number
  launchContext: GatewayLaunchContext
  sanitizeSpawnArgs(args: string[]): string[]
  /** Returns false once the gateway is to be stopped, so that its exit is expected. */
  getShouldReconnect(): boolean
  /**
   * Called before `spawnGatewayProcess` returns, and before any event of the child. From then on it is the current
   * child, so that neither a stop nor an early exit can miss it.
   */
  onChild(child: UtilityProcess): void
  onSpawn(pid: number, child: UtilityProcess): void
  onStderrLine(line: string, child: UtilityProcess): void
  /** Called whenever the child exits, even if it is no longer the current one. */
  onExit(child: UtilityProcess, code: number | null): void
  onError(error: Error, child: UtilityProcess): void
}

interface SpawnedGateway {
  child: UtilityProcess
  lastSpawnSummary: string
}

/**
 * Starts the gateway, and resolves once its process is running. The child is created synchronously: if the caller has
 * just checked that the start is still wanted, no stop can come in between.
 */
export function spawnGatewayProcess(options: SpawnGatewayOptions): Promise<SpawnedGateway> {
  const { port, launchContext: context, sanitizeSpawnArgs } = options
  const args = sanitizeSpawnArgs(context.gatewayArgs).join(" ")
  const summary = `entry="${context.entryScript}", args="${args}", cwd="${context.brantlixDir}"`
  logger.info(
    `Starting Gateway process (mode=${context.mode}, port=${port}, ${summary}, ` +
      `bundledBin=${context.binPathExists ? "yes" : "no"}, providerKeys=${context.loadedProviderKeyCount}, ` +
      `channels=${context.channelStartupSummary}, proxy=${context.proxySummary})`,
  )

  const env = {
    ...context.forkEnv,
    BRANTLIX_DISABLE_BONJOUR: "1",
    [ownerVariable]: String(process.pid),
  }
  const child = spawnNodeEntry({
    entryScript: context.entryScript,
    args: withoutToken(context.gatewayArgs),
    cwd: context.brantlixDir,
    env: context.mode === "dev" ? addFetchPatch(env) : env,
    nodeExecutable: context.nodeExecutable,
    serviceName: "Brantlix Gateway",
  })
  options.onChild(child)
  reportExit(child, options)
  readOutput(child, options)
  return new Promise((resolve, reject) => {
    child.once("spawn", () => {
      const pid = child.pid
      logger.info(`Gateway process started (pid=${pid})`)
      if (pid) options.onSpawn(pid, child)
      resolve({ child, lastSpawnSummary: `mode=${context.mode}, ${summary}` })
    })
    child.on("error", error => {
      logger.error("Gateway process spawn error:", error)
      options.onError(error, child)
      reject(error)
    })
  })
}

/** Every user of the machine can read a process's arguments, so the gateway gets its token in its environment. */
function withoutToken(args: string[]): string[] {
  const at = args.indexOf("--token")
  return at < 0 ? args : args.toSpliced(at, 2)
}

function reportExit(child: UtilityProcess, { getShouldReconnect, onExit }: SpawnGatewayOptions): void {
  child.on("exit", (code, signal) => {
    const expected = !getShouldReconnect()
    const log = expected ? logger.info : logger.warn
    log(
      `Gateway process exited (code=${code}, signal=${signal ?? "none"}, expected=${expected ? "yes" : "no"})`,
    )
    onExit(child, signal ? null : code)
  })
}

function readOutput(child: UtilityProcess, { onStderrLine }: SpawnGatewayOptions): void {
  // Unread output would pile up in the gateway and prevent it from exiting.
  child.stdout?.resume()
  child.stderr?.setEncoding("utf8")
  child.stderr?.on("data", (text: string) => {
    for (const line of text.split(/\r?\n/)) onStderrLine(line, child)
  })
}
