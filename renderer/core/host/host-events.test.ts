import { afterEach, expect, test, vi } from "vitest"
import { hostEvents } from "./host-events.ts"

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test("subscribes to the event's channel and returns the function that unsubscribes", () => {
  const end = vi.fn()
  const on = vi.fn((_channel: string, _listener: (payload: unknown) => void) => end)
  vi.stubGlobal("window", { desktopBridge: { ipc: { on } } })
  const callback = vi.fn()

  expect(hostEvents.onNavigate(callback)).toBe(end)
  hostEvents.onChannelQr("whatsapp", callback)

  expect(on.mock.calls.map(([channel]) => channel)).toEqual(["navigate", "channel:whatsapp-qr"])
  for (const [channel, listener] of on.mock.calls) listener(channel)
  expect(callback.mock.calls).toEqual([["navigate"], ["channel:whatsapp-qr"]])
})

test("outside the application's window, subscribing only logs a warning", () => {
  vi.stubGlobal("window", {})
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  hostEvents.onNewChat(() => {})()
  expect(warn).toHaveBeenCalledExactlyOnceWith("[host-events] IPC unavailable for new-chat")
})
