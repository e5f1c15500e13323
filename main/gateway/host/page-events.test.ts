import { EventEmitter } from "node:events"
import { expect, test } from "vitest"
import type { BrowserWindow } from "../../../shell/fake-shell.ts"
import { readLaunchSwitches } from "../../core/startup/launch-switches.ts"
import { getMainWindow, showMainWindow } from "../../core/window/main-window.ts"
import type { GatewayManagerEvents } from "../protocol/manager-events.ts"
import { forwardGatewayEvents } from "./page-events.ts"

test("the gateway's events are sent to the open window, in the page's format", async () => {
  const gateway = new EventEmitter<GatewayManagerEvents>()
  forwardGatewayEvents(gateway)
  gateway.emit("exit", 9)

  await showMainWindow(readLaunchSwitches({ TESSRO_E2E: "1" }))
  const window = getMainWindow() as BrowserWindow
  gateway.emit("status", { state: "running", port: 18789 })
  gateway.emit("error", new Error("no answer"))
  gateway.emit("exit", 1)
  expect(window.webContents.sent).toEqual([
    { channel: "gateway:status-changed", args: [{ state: "running", port: 18789 }] },
    { channel: "gateway:error", args: [{ message: "no answer" }] },
    { channel: "gateway:exit", args: [{ code: 1 }] },
  ])
  window.close()
  gateway.emit("exit", 2)
  expect(window.webContents.sent).toHaveLength(3)
})
