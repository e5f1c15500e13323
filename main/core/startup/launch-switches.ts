/** What environment variables change about this start. */
export interface LaunchSwitches {
  /** For end-to-end tests: leaves the user's machine, the network and other instances alone. */
  testMode: boolean
  userDataDir: string
  remoteDebuggingPort: string
  /** Opens the page without the first-run setup. */
  skipSetup: boolean
}

export function readLaunchSwitches(env: NodeJS.ProcessEnv): LaunchSwitches {
  return {
    testMode: env.TESSRO_E2E === "1",
    userDataDir: env.TESSRO_USER_DATA_DIR?.trim() ?? "",
    remoteDebuggingPort: env.TESSRO_REMOTE_DEBUGGING_PORT?.trim() ?? "",
    skipSetup: env.TESSRO_E2E_SKIP_SETUP === "1",
  }
}
