import type { EventEmitter } from "node:events"
import type { Readable } from "node:stream"
import type { AppSettings } from "../../../common/app-settings.ts"

/** Everything that the start of one gateway child needs. */
export interface GatewayLaunchContext {
  appSettings: AppSettings
  /** The gateway's package directory and the child's working directory. */
  brantlixDir: string
  entryScript: string
  gatewayArgs: string[]
  forkEnv: NodeJS.ProcessEnv
  mode: "packaged" | "dev"
  /** The shipped runtime binary, when there is one. */
  nodeExecutable: string | null
  binPathExists: boolean
  loadedProviderKeyCount: number
  proxySummary: string
  channelStartupSummary: string
}

export interface MaintenanceRecord {
  executed: boolean
  reason: string
}

/** What the steps before a launch read, and what they leave for the steps after them and for the log. */
export interface MaintenanceRun {
  readonly settings: AppSettings
  readonly packageDir: string
  configuredChannels: string[]
  readonly maintenance: Record<string, MaintenanceRecord>
}

export interface MaintenanceStep {
  /** The name under which the step's time is logged; absent for a step that is not timed. */
  timing?: string
  run(run: MaintenanceRun): Promise<void> | void
  /** "fail" ends the launch with the step's error; a text is logged as a warning and the launch goes on. */
  onFailure: "fail" | { warn: string }
}

/** One source of variables for the gateway's environment; later sources override earlier ones. */
export interface EnvironmentSource {
  timing?: string
  read(settings: AppSettings): Promise<EnvironmentPart> | EnvironmentPart
}

export interface EnvironmentPart {
  env: NodeJS.ProcessEnv
  /** How many provider keys are among them. */
  providerKeyCount?: number
  proxySummary?: string
}

interface GatewayChildEvents {
  spawn: []
  error: [error: Error]
  exit: [code: number, signal: NodeJS.Signals | null]
}

/** A child process that runs one of the gateway's scripts. */
export interface GatewayChild extends EventEmitter<GatewayChildEvents> {
  readonly pid: number | undefined
  readonly stdout: Readable | null
  readonly stderr: Readable | null
  /** Asks the process to end. */
  kill(): boolean
}

export interface NodeEntryRequest {
  entryScript: string
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
  nodeExecutable: string | null
  serviceName?: string
}

export interface SpawnGatewayOptions {
  port: number
  launchContext: GatewayLaunchContext
  sanitizeSpawnArgs(args: string[]): string[]
  /** False when the gateway is not wanted any more: its exit is then expected. */
  getShouldReconnect(): boolean
  /**
   * Receives the child in the very turn in which `spawnGatewayProcess` is called, before any of its events.
   * From here on it is the current child, so that neither a stop nor an early exit can miss it.
   */
  onChild(child: GatewayChild): void
  onSpawn(pid: number, child: GatewayChild): void
  onStderrLine(line: string, child: GatewayChild): void
  /** For the whole life of the child. A late exit may belong to a child that is no longer the current one. */
  onExit(child: GatewayChild, code: number | null): void
  onError(error: Error, child: GatewayChild): void
}

export interface SpawnedGateway {
  child: GatewayChild
  lastSpawnSummary: string
}
