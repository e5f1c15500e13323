import type { AppSettings } from "../../../common/app-settings.ts"
import type { Timings } from "./timed.ts"

/** Everything that is needed to start one gateway process. */
export interface GatewayLaunchContext {
  appSettings: AppSettings
  /** The gateway's package directory, which is also the process's working directory. */
  brantlixDir: string
  entryScript: string
  gatewayArgs: string[]
  forkEnv: NodeJS.ProcessEnv
  mode: "packaged" | "dev"
  /** The shipped Node binary, or null if there is none. */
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

/** One run of the maintenance: what its steps read, and what they leave for later steps and for the log. */
export interface MaintenanceRun {
  readonly settings: AppSettings
  readonly packageDir: string
  /** Set if there was no configuration yet, so that this launch creates it. */
  isFirstLaunch?: boolean
  configuredChannels: string[]
  /** The keys of the plug-ins that `maintainPlugins` installs. Undefined if the configuration can't be read. */
  pluginsToMaintain?: string[]
  readonly timingsMs: Timings
  readonly maintenance: Record<string, MaintenanceRecord>
}

export interface MaintenanceStep {
  /** The name under which the step's duration is logged. Undefined for a step that isn't timed. */
  timing?: string
  run(run: MaintenanceRun): Promise<void> | void
  /** "fail" ends the launch with the step's error. Otherwise `warn` is logged, and the launch continues. */
  onFailure: "fail" | { warn: string }
}

/** One source of variables for the gateway's environment. Later sources override earlier ones. */
export interface EnvironmentSource {
  timing?: string
  read(settings: AppSettings): Promise<EnvironmentPart> | EnvironmentPart
}

export interface EnvironmentPart {
  env: NodeJS.ProcessEnv
  /** The number of provider keys among the variables. */
  providerKeyCount?: number
}
