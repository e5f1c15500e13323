import { app } from "#shell"
import { readLaunchSwitches } from "./launch-switches.ts"
import { Parts } from "./parts.ts"
import { startPrimaryInstance } from "./primary-instance.ts"
import { takeLocks } from "./take-locks.ts"

/** The very beginning, before the shell is ready. */
export function launch(): void {
  const switches = readLaunchSwitches(process.env)
  const { testMode, userDataDir, remoteDebuggingPort } = switches
  if (remoteDebuggingPort) app.commandLine.appendSwitch("remote-debugging-port", remoteDebuggingPort)
  if (testMode && userDataDir) app.setPath("userData", userDataDir)
  app.disableHardwareAcceleration()
  if (process.platform === "linux") app.setDesktopName("tessro.desktop")

  const lock = testMode ? { release() {} } : takeLocks()
  process.on("exit", lock.release)
  app.on("will-quit", lock.release)
  startPrimaryInstance(new Parts(switches))
}
