import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { fakeHost } from "../core/stores/testing/fake-host.ts"
import { usePlatformApiKeyStore } from "./api-key-store.ts"

const host = fakeHost()
const store = () => usePlatformApiKeyStore.getState()
const info = { userId: 1, nickName: "Anna" }
const value = { apiKey: null, verified: true, saved: true, info: null }

beforeEach(() => {
  vi.useFakeTimers()
  usePlatformApiKeyStore.setState({ initialized: true, saved: true, info, error: null })
  host.responses["apiKey.clear"] = { success: true }
})
afterEach(() => void vi.useRealTimers())

test("refreshing the profile keeps it when offline, and signs the user out if the key is rejected", async () => {
  host.responses["apiKey.value"] = { ...value, error: "offline" }
  await store().refreshInfo()
  expect(store()).toMatchObject({ saved: true, info, error: null })

  host.responses["apiKey.value"] = { ...value, saved: false, error: "401" }
  await store().refreshInfo()
  expect(store()).toMatchObject({ saved: false, info: null, error: "API key verification failed" })
})

test("init shows the stored user, and signs them out if the key has been rejected meanwhile", async () => {
  host.responses["apiKey.status"] = { hasAddress: true }
  host.responses["apiKey.value"] = (payload?: object) => ({ ...value, saved: !payload })
  await store().init()
  expect(store()).toMatchObject({ initialized: true, saved: true, info })
  await vi.advanceTimersByTimeAsync(0)
  expect(store()).toMatchObject({ saved: false, info: null })
})

test("a profile that arrives after the sign-out is ignored", async () => {
  const late = Promise.withResolvers()
  host.responses["apiKey.value"] = () => late.promise
  const asked = store().refreshInfo()
  expect(await store().clear()).toBe(true)
  late.resolve({ ...value, info })
  expect(await asked).toBeNull()
  expect(store()).toMatchObject({ saved: false, info: null })
})

test("a failed sign-out leaves the user signed in", async () => {
  host.responses["apiKey.clear"] = { success: false, error: "The disk is full" }
  expect(await store().clear()).toBe(false)
  expect(store()).toMatchObject({ saved: true, info, error: "The disk is full" })
})

test("after a sign-in the profile is polled until it arrives, but no longer after a sign-out", async () => {
  host.responses["apiKey.acceptLogin"] = { success: true, info: null }
  host.responses["apiKey.value"] = value
  const timesAsked = () => host.sent("apiKey.value").length - before
  const before = host.sent("apiKey.value").length
  await store().acceptLogin("key")
  expect(store()).toMatchObject({ saved: true, info: null })
  await vi.advanceTimersByTimeAsync(800)
  expect(timesAsked()).toBe(1)
  host.responses["apiKey.value"] = { ...value, info }
  await vi.advanceTimersByTimeAsync(10_000)
  expect(timesAsked()).toBe(2)
  expect(store().info).toEqual(info)

  await store().acceptLogin("key")
  await store().clear()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(timesAsked()).toBe(2)
})
