/** Shows the built page in its real window, with as many chats as the measurement asks for and no gateway. */

import { join } from "node:path"
import type { HostServices } from "../../common/host-api.ts"
import { createHostDispatcher } from "../../main/core/host-api/host-dispatcher.ts"
import { app, BrowserWindow, ipcMain } from "../../shell/index.ts"

export type SidebarCommand = { chats: number } | { events: number }

const root = join(import.meta.dirname, "../..")
const workspaces = 20
const now = Date.now()
let chats = 0
let connections = 0

// All chats are from the last days, whose sections are expanded.
const sessions = () =>
  Array.from({ length: chats }, (_, index) => ({
    key: `agent:main:session-${now - index}`,
    label: `Chat number ${index} with a title of the usual length`,
    updatedAt: now - index * 60_000,
    workspacePath: `/home/anna/project-${index % workspaces}`,
  }))
const status = () => ({ state: "running", port: 18789, gatewayReady: true, connectedAt: connections })

const services = {
  gateway: { status, rpc: () => ({ sessions: sessions() }) },
  files: { resolveWorkspaceContext: (folders: object) => ({ ok: true, ...folders }) },
  sessions: { summaries: () => ({ success: true, summaries: [] }) },
}

app.setPath("userData", process.env.TESSRO_USER_DATA_DIR!)
app.commandLine.appendSwitch("remote-debugging-port", "0")
const dispatch = createHostDispatcher(services as unknown as HostServices)
ipcMain.handle("host:invoke", (_event, request: unknown) => dispatch(request))
await app.whenReady()

const window = new BrowserWindow({
  width: 1280,
  height: 800,
  webPreferences: { preload: join(root, "build/preload.js") },
})

/** Sends a reply in small chunks. */
async function stream(events: number) {
  const { key } = sessions()[0]!
  for (let seq = 1; seq <= events; seq++) {
    const event = {
      type: "assistant.delta",
      runId: "run",
      sessionKey: key,
      seq,
      ts: Date.now(),
      delta: "word ",
    }
    window.webContents.send("chat:runtime-event", event)
    await new Promise(resolve => setTimeout(resolve, 4))
  }
}

process.on("message", async (command: SidebarCommand) => {
  if ("events" in command) await stream(command.events)
  else {
    // After a new connection, the page loads the chats again.
    chats = command.chats
    connections++
    window.webContents.send("gateway:status-changed", status())
  }
  process.send?.("done")
})
window.once("ready-to-show", () => process.send?.("ready"))
await window.loadFile(join(root, "build/page/index.html"), { query: { e2eSkipSetup: "1" } })
