import { app } from "#shell"
import { raiseConnectTimeout } from "../../../shell/net/connect-timeout.ts"
import { checkDataFolder } from "./data-folder.ts"
import { readLaunchSwitches } from "./launch-switches.ts"
import { takeLocks } from "./take-locks.ts"

/** Starts the main process. Most of its modules are imported while the shell gets ready. */
export async function launch(): Promise<void> {
  raiseConnectTimeout()
  const switches = readLaunchSwitches(process.env)
  const { testMode, userDataDir, remoteDebuggingPort } = switches
  if (remoteDebuggingPort) app.commandLine.appendSwitch("remote-debugging-port", remoteDebuggingPort)
  if (testMode && userDataDir) app.setPath("userData", userDataDir)
  app.disableHardwareAcceleration()

  if (!(await checkDataFolder())) return
  const lock = testMode ? { release() {} } : await takeLocks()
  process.on("exit", lock.release)
  app.on("will-quit", lock.release)

  const ready = app.whenReady()
  // Prevents an unhandled rejection. `startPrimaryInstance` handles the error, but has to be imported first.
  ready.catch(() => {})
  const { startPrimaryInstance } = await import("./primary-instance.ts")
  startPrimaryInstance(switches, ready)
}
