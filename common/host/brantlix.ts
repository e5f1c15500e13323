/** What is there of the gateway's program. */
export interface GatewayPackageStatus {
  packageExists: boolean
  isBuilt: boolean
  entryExists: boolean
  entryPath: string
  dir: string
  version?: string
}

export interface BrantlixActions {
  status(): GatewayPackageStatus
  /** The user's own skills lie there. */
  getSkillsDir(): string
  /** The command for the user's own terminal. */
  getCliCommand(): { success: true; command: string } | { success: false; error: string }
}
