import { expect, test, vi } from "vitest"
import { applyChannelStatus } from "./channel-status.ts"

test.each([
  ["brantlix-weixin", "starting", "connecting", "clear"],
  ["brantlix-weixin", "running", "connected", "clear"],
  ["brantlix-weixin", "failed", "error", "schedule"],
  ["brantlix-weixin", "gone", "disconnected", "schedule"],
  ["signal", "running", undefined, undefined],
])("updates status and reconnection of the channel %s in state %s", (channelId, status, shown, reconnect) => {
  const state = {
    channels: [{ id: "wechat-default", type: "wechat" }],
    updateChannel: vi.fn(),
    scheduleAutoReconnect: vi.fn(),
    clearAutoReconnect: vi.fn(),
  }
  applyChannelStatus({ getState: () => state }, { channelId, status })
  expect(state.updateChannel.mock.calls).toEqual(shown ? [["wechat-default", { status: shown }]] : [])
  expect(state.scheduleAutoReconnect).toHaveBeenCalledTimes(Number(reconnect === "schedule"))
  expect(state.clearAutoReconnect).toHaveBeenCalledTimes(Number(reconnect === "clear"))
})
