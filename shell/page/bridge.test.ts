import { setImmediate as nextTurn } from "node:timers/promises"
import { expect, test } from "vitest"
import { ipcMain } from "../bridge/ipc-main.ts"
import { PageBridge } from "../bridge/page-bridge.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { WebContents } from "../types.ts"
import { Bridge } from "./bridge.ts"
import type { PageMessage } from "./messages.ts"

test("an event that follows an answer is heard after it, also when both had to wait", async () => {
  const main = new PageBridge({} as WebContents)
  const page = new Bridge(message => main.receive(message as never))
  const calls: (() => void)[] = []
  const send = (_method: string, { arguments: [sent] }: { arguments: [{ value: string }] }) =>
    new Promise<void>(resolve => {
      calls.push(() => {
        for (const message of JSON.parse(sent.value) as PageMessage[]) page.receive(message)
        resolve()
      })
    })
  main.open({ send } as unknown as CDPSession, "port")
  ipcMain.handle("status", () => "starting")

  const heard: unknown[] = []
  page.ipcRenderer.on("status-changed", (_event, status) => heard.push(status))
  main.send("status-changed", ["stopped"])
  page.ipcRenderer.invoke("status").then(status => heard.push(status))
  await nextTurn()
  main.send("status-changed", ["running"])
  while (calls.length) {
    calls.shift()!()
    await nextTurn()
  }
  expect(heard).toEqual(["stopped", "starting", "running"])
})
