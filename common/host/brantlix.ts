/** Which parts of the gateway's package exist on this computer. */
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
  /** Returns the folder with the skills that the user has installed. */
  getSkillsDir(): string
  /** Returns the command that starts the gateway's command line in the user's terminal. */
  getCliCommand(): { success: true; command: string } | { success: false; error: string }
}
