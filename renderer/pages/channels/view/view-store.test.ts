import { afterEach, expect, test, vi } from "vitest"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { useChannelsView } from "./view-store.ts"

afterEach(() => void vi.unstubAllGlobals())

test("a deleted account doesn't reappear from a response that was requested before", async () => {
  vi.spyOn(console, "info").mockImplementation(() => {})
  const { responses } = fakeHost()
  const channel = (channelType: string, ...ids: string[]) => ({
    channelType,
    accounts: ids.map(accountId => ({ accountId })),
  })
  responses["channels.accounts"] = () => ({ channels: [channel("telegram", "a", "b"), channel("line", "a")] })
  const { load, remove } = useChannelsView.getState()
  await load()
  const late = load()
  remove("telegram", "a")
  remove("line", "a")
  await late
  const { view, loading } = useChannelsView.getState()
  expect(view?.channels).toEqual([channel("telegram", "b")])
  expect(loading).toBe(false)
})
