import { setImmediate as nextTurn } from "node:timers/promises"
import { expect, test } from "vitest"
import { ipcMain } from "../bridge/ipc-main.ts"
import { MainBridge } from "../bridge/main-bridge.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { WebContents } from "../types.ts"
import { largeValuePath, type PageMessage, pieceBytes } from "./messages.ts"
import { PageBridge } from "./page-bridge.ts"

/** Connects both ends of a bridge. A call arrives only when the test runs its function in `calls`. */
function openBridge() {
  const main = new MainBridge({} as WebContents)
  const page = new PageBridge(message => main.receive(message as never))
  const calls: (() => void)[] = []
  const send = (_method: string, { arguments: [sent, size] }: { arguments: { value: never }[] }) =>
    new Promise<object>(resolve => {
      calls.push(() => {
        const messages = size ? fetchText(main, sent!.value, size.value) : sent!.value
        for (const message of JSON.parse(messages) as PageMessage[]) page.receive(message)
        resolve({})
      })
    })
  main.open({ send } as unknown as CDPSession, "port")
  return { main, page, calls }
}

function fetchText(main: MainBridge, id: number, size: number): string {
  const pieces: Uint8Array[] = []
  for (let start = 0; start < size; start += pieceBytes) {
    const url = new URL(`${largeValuePath}${id}/0/${start}`, "https://page")
    const response = main.serveLargeValues({ url } as never) as { body: Uint8Array }
    pieces.push(response.body)
  }
  return Buffer.concat(pieces).toString()
}

test("an event that was sent after a response arrives after it, even if both were queued", async () => {
  const { main, page, calls } = openBridge()
  ipcMain.handle("status", () => "starting")

  const received: unknown[] = []
  page.ipcRenderer.on("status-changed", (_event, status) => received.push(status))
  main.send("status-changed", ["stopped"])
  page.ipcRenderer.invoke("status").then(status => received.push(status))
  await nextTurn()
  main.send("status-changed", ["running"])
  while (calls.length) {
    calls.shift()!()
    await nextTurn()
  }
  expect(received).toEqual(["stopped", "starting", "running"])
})

test("short responses can overtake a long one, but events can't, and nothing overtakes an event", async () => {
  const { main, page, calls } = openBridge()
  ipcMain.handle("length", (_event, length: number) => "x".repeat(length))

  const received: unknown[] = []
  page.ipcRenderer.on("event", (_event, name) => received.push(name))
  const ask = async (length: number) => {
    page.ipcRenderer.invoke("length", length).then(response => received.push((response as string).length))
    await nextTurn()
  }
  await ask(5_000_000)
  await ask(1)
  const [longResponse, ...others] = calls.splice(0)
  for (const arrive of others) arrive()
  await nextTurn()
  main.send("event", ["first"])
  await ask(2)
  await ask(2_000_000)
  expect(received).toEqual([1])
  expect(calls).toEqual([])

  longResponse!()
  await nextTurn()
  while (calls.length) {
    calls.shift()!()
    await nextTurn()
  }
  expect(received).toEqual([1, 5_000_000, "first", 2, 2_000_000])
})
