import { spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import { type MessageBus, sessionBus } from "@jellybrick/dbus-next"
import { afterAll } from "vitest"

/**
 * Starts a session bus for a test file. Returns a connection with which the test plays the desktop, or undefined if
 * `dbus-daemon` isn't installed.
 */
export async function startPrivateBus(): Promise<MessageBus | undefined> {
  if (spawnSync("dbus-daemon", ["--version"]).error) return undefined
  const daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"])
  const [address] = await once(daemon.stdout, "data")
  process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim()
  const desktop = sessionBus()
  afterAll(() => {
    desktop.disconnect()
    daemon.kill()
  })
  return desktop
}
