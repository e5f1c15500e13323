import { beforeEach, expect, test, vi } from "vitest"
import type { DesktopBridge, HostBridge } from "../common/bridge.ts"
import { hostEventChannels } from "../common/ipc-channels.ts"
import { installBridge } from "./install-bridge.ts"

const event = { sender: "the shell's own" }
let listeners: [channel: string, listener: (...args: unknown[]) => void][]
const invoke = vi.fn(async () => "answer")
let tessro: HostBridge
let desktopBridge: DesktopBridge

const send = (channel: string, ...args: unknown[]) => {
  for (const [name, listener] of [...listeners]) if (name === channel) listener(event, ...args)
}

function install(env: Record<string, string> = {}) {
  const exposed: Record<string, object> = {}
  installBridge({
    ipcRenderer: {
      invoke,
      on: (channel, listener) => void listeners.push([channel, listener]),
      once: (channel, listener) => void listeners.push([channel, listener]),
      removeListener(channel, listener) {
        listeners = listeners.filter(entry => entry[0] !== channel || entry[1] !== listener)
      },
      removeAllListeners(channel) {
        listeners = listeners.filter(entry => entry[0] !== channel)
      },
    },
    contextBridge: { exposeInMainWorld: (name, api) => Object.assign(exposed, { [name]: api }) },
    webUtils: { getPathForFile: () => "/home/me/a.txt" },
    platform: "linux",
    env,
  })
  return exposed as { tessro: HostBridge; desktopBridge: DesktopBridge }
}

beforeEach(() => {
  listeners = []
  invoke.mockClear()
  const exposed = install()
  expect(Object.keys(exposed).sort()).toEqual(["desktopBridge", "tessro"])
  tessro = exposed.tessro
  desktopBridge = exposed.desktopBridge
})

test.each([
  ...Object.values(hostEventChannels).flatMap(group => Object.values(group)),
  "channel:whatsapp-qr",
  "channel:WeChat-QR",
  "channel:my_chat-2-success",
  "ext:",
  "ext:anything at all",
])("the page may listen on %s", channel => {
  const listener = vi.fn()
  desktopBridge.ipc.on(channel, listener)
  desktopBridge.ipc.once(channel, listener)
  send(channel, 1, "two")
  expect(listener.mock.calls).toEqual([
    [1, "two"],
    [1, "two"],
  ])
})

test.each([
  "update:check",
  "channel:wechat-login",
  "channel:-qr",
  "channel:whatsapp-qr\nmore",
  "host:invoke",
  "",
])("the page may not listen on %j", channel => {
  const { on, once } = desktopBridge.ipc
  expect(() => on(channel, () => {})).toThrow(`Invalid IPC channel: ${channel}`)
  expect(() => once(channel, () => {})).toThrow(`Invalid IPC channel: ${channel}`)
  expect(listeners).toEqual([])
})

test("older request channels go through with all arguments, any other is refused before it is sent", async () => {
  await expect(desktopBridge.ipc.invoke("file:writeText", "/a", "text")).resolves.toBe("answer")
  expect(invoke).toHaveBeenCalledExactlyOnceWith("file:writeText", "/a", "text")
  for (const channel of ["gateway:rpc", "host:invoke", "constructor"]) {
    expect(() => desktopBridge.ipc.invoke(channel)).toThrow(`Invalid IPC channel: ${channel}`)
  }
  expect(invoke).toHaveBeenCalledOnce()
})

test("a subscription ends alone, or all of a channel end together", () => {
  const [first, second] = [vi.fn(), vi.fn()]
  const end = desktopBridge.ipc.on("navigate", first)
  desktopBridge.ipc.on("navigate", second)
  end()
  send("navigate", "/")
  expect(first).not.toHaveBeenCalled()
  expect(second).toHaveBeenCalledOnce()
  desktopBridge.ipc.off("navigate")
  expect(listeners).toEqual([])
})

test("a host request reaches the main process as it is, even a malformed one", async () => {
  await tessro.hostInvoke(null as never)
  expect(invoke).toHaveBeenCalledExactlyOnceWith("host:invoke", null)
})

test("no script of the page can replace a function of the bridge", () => {
  const attempts = [
    () => Object.assign(tessro, { hostInvoke: () => {} }),
    () => Object.assign(desktopBridge, { ipc: {} }),
    () => Object.assign(desktopBridge.ipc, { invoke: () => {} }),
    () => Object.assign(desktopBridge.ipc.on, { call: () => {} }),
  ]
  for (const attempt of attempts) expect(attempt).toThrow(TypeError)
})

test.each([
  [{}, false],
  [{ NODE_ENV: "production" }, false],
  [{ NODE_ENV: "development" }, true],
  [{ TESSRO_PAGE_SERVER_URL: "http://localhost:5173" }, true],
])("with the environment %j, development is %s", (env, isDev) => {
  expect(install(env).desktopBridge.isDev).toBe(isDev)
})
