import type { AppSettings } from "../../../common/app-settings.ts"
import type { Timings } from "./timed.ts"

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
  /** There was no configuration yet: this launch makes it. */
  isFirstLaunch?: boolean
  configuredChannels: string[]
  /** What `maintainPlugins` takes; absent when the configuration can't be read. */
  pluginsToMaintain?: string[]
  readonly timingsMs: Timings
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
}
