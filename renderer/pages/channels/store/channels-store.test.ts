import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { applyChannelStatus } from "../../../core/gateway-events/channel-status.ts"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { useChannelsStore } from "./channels-store.ts"

let host: ReturnType<typeof fakeHost>
const store = () => useChannelsStore.getState()

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ["info", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {})
  host = fakeHost()
})
afterEach(() => {
  for (const { id } of store().channels) store().clearAutoReconnect(id)
  store().setChannels([])
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test("each configured messenger has one entry with its status", async () => {
  host.responses["gateway.rpc"] = {
    channelOrder: ["brantlix-weixin", "telegram", "discord", "line"],
    channels: {
      "brantlix-weixin": { configured: true },
      telegram: { configured: true, error: "Not that one" },
      discord: { configured: false, running: true },
      line: {},
    },
    channelAccounts: {
      "brantlix-weixin": [{ accountId: "wx-1", running: true, lastError: "Offline" }],
      telegram: [
        { accountId: "a", lastError: "Refused" },
        { accountId: "b", connected: true, name: "Bot" },
      ],
    },
  }
  await store().fetchChannels()
  expect(store().channels).toMatchObject([
    {
      id: "wechat-wx-1",
      type: "wechat",
      name: "WeChat",
      status: "error",
      error: "Offline",
      metadata: { gatewayChannelId: "brantlix-weixin" },
    },
    { id: "telegram-b", name: "Bot", status: "connected" },
  ])
  host.responses["gateway.rpc"] = new Error("The gateway is not running")
  await store().fetchChannels()
  expect(store()).toMatchObject({ channels: [], loading: false, error: null })
})

test("a lost messenger is reconnected with backoff until it is connected again", async () => {
  store().setChannels([{ id: "wechat-sales-1", type: "wechat", name: "WeChat", status: "connected" }])
  host.responses["gateway.rpc"] = new Error("No network")
  const applyStatus = (status: string) =>
    applyChannelStatus(useChannelsStore, { channelId: "brantlix-weixin", status })
  const attempts = () => host.sent("gateway.rpc").length
  const triesAfter = async (seconds: number) => {
    applyStatus("disconnected")
    const before = attempts()
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
    expect(attempts()).toBe(before)
    await vi.advanceTimersByTimeAsync(1)
    expect(attempts()).toBe(before + 1)
  }
  for (const seconds of [5, 10, 20, 40, 80, 120, 120]) await triesAfter(seconds)
  expect(host.sent("gateway.rpc")[0]).toMatchObject({
    method: "channels.connect",
    params: { channelId: "brantlix-weixin-sales-1" },
  })
  applyStatus("connected")
  await triesAfter(5)

  applyStatus("disconnected")
  store().updateChannel("wechat-sales-1", { status: "connecting" })
  const before = attempts()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(attempts()).toBe(before)
  await triesAfter(10)
})

test("a deleted messenger disappears even if the main process and the gateway fail", async () => {
  store().setChannels([{ id: "telegram-default", type: "telegram", name: "Telegram", status: "connected" }])
  host.responses["channels.deleteConfig"] = new Error("The disk is full")
  host.responses["gateway.rpc"] = new Error("Unknown method")
  await store().deleteChannel("telegram-default")
  expect(store().channels).toEqual([])
})
