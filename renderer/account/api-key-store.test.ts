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
  host.answers["apiKey.clear"] = { success: true }
})
afterEach(() => void vi.useRealTimers())

test("without network the profile stays, and a refused key signs the user out", async () => {
  host.answers["apiKey.value"] = { ...value, error: "offline" }
  await store().refreshInfo()
  expect(store()).toMatchObject({ saved: true, info, error: null })

  host.answers["apiKey.value"] = { ...value, saved: false, error: "401" }
  await store().refreshInfo()
  expect(store()).toMatchObject({ saved: false, info: null, error: "API key verification failed" })
})

test("a remembered user whose key is refused meanwhile is signed out at the start", async () => {
  host.answers["apiKey.status"] = { hasAddress: true }
  host.answers["apiKey.value"] = (payload?: object) => ({ ...value, saved: !payload })
  await store().init()
  expect(store()).toMatchObject({ initialized: true, saved: true, info })
  await vi.advanceTimersByTimeAsync(0)
  expect(store()).toMatchObject({ saved: false, info: null })
})

test("an answer that is late counts no more", async () => {
  const late = Promise.withResolvers()
  host.answers["apiKey.value"] = () => late.promise
  const asked = store().refreshInfo()
  expect(await store().clear()).toBe(true)
  late.resolve({ ...value, info })
  expect(await asked).toBeNull()
  expect(store()).toMatchObject({ saved: false, info: null })
})

test("a sign-out that failed leaves the user signed in", async () => {
  host.answers["apiKey.clear"] = { success: false, error: "The disk is full" }
  expect(await store().clear()).toBe(false)
  expect(store()).toMatchObject({ saved: true, info, error: "The disk is full" })
})

test("after a sign-in the profile is asked for until it has a name, but not after a sign-out", async () => {
  host.answers["apiKey.acceptLogin"] = { success: true, info: null }
  host.answers["apiKey.value"] = value
  const timesAsked = () => host.sent("apiKey.value").length - before
  const before = host.sent("apiKey.value").length
  await store().acceptLogin("key")
  expect(store()).toMatchObject({ saved: true, info: null })
  await vi.advanceTimersByTimeAsync(800)
  expect(timesAsked()).toBe(1)
  host.answers["apiKey.value"] = { ...value, info }
  await vi.advanceTimersByTimeAsync(10_000)
  expect(timesAsked()).toBe(2)
  expect(store().info).toEqual(info)

  await store().acceptLogin("key")
  await store().clear()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(timesAsked()).toBe(2)
})
