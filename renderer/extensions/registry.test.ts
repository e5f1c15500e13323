import { beforeEach, expect, test, vi } from "vitest"
import type { SendContext } from "./extension.ts"
import { RendererExtensionRegistry } from "./registry.ts"

let registry: RendererExtensionRegistry
beforeEach(() => {
  registry = new RendererExtensionRegistry()
  vi.spyOn(console, "warn").mockReturnValue()
  vi.spyOn(console, "error").mockReturnValue()
})

test("the first refusal ends the questions before a message", async () => {
  const context: SendContext = { text: "Hi" }
  expect(registry.hasChatBeforeSendHooks()).toBe(false)
  expect(await registry.runChatBeforeSend(context)).toEqual({ ok: true })

  const silent = vi.fn(() => undefined)
  const refusal = { ok: false, message: "blocked" }
  const never = vi.fn(() => undefined)
  registry.register({ id: "silent", chat: { beforeSend: silent } })
  registry.register({ id: "strict", chat: { beforeSend: async () => refusal } })
  registry.register({ id: "never", chat: { beforeSend: never } })
  expect(await registry.runChatBeforeSend(context)).toBe(refusal)
  expect(silent).toHaveBeenCalledWith(context)
  expect(never).not.toHaveBeenCalled()
})

test("one that fails at its start or end disturbs no other, and the first of an id stays", async () => {
  const calls: string[] = []
  const fail = () => {
    throw new Error("broken")
  }
  registry.register({ id: "broken", setup: fail, teardown: fail })
  registry.register({
    id: "good",
    setup: () => void calls.push("setup"),
    teardown: () => void calls.push("teardown"),
  })
  registry.register({ id: "good", setup: fail })
  await registry.initializeAll()
  registry.teardownAll()
  expect(calls).toEqual(["setup", "teardown"])
  expect(registry.getAll()).toEqual([])
})

test("settings sections stand by their order, 100 without one", () => {
  const sections = [{ order: 101 }, { name: "absent" }, { order: 100 }, { order: 5 }]
  registry.register({ id: "a", settings: { sections } })
  expect(registry.getExtraSettingsSections()).toEqual(
    [5, undefined, 100, 101].map(order => expect.objectContaining(order ? { order } : { name: "absent" })),
  )
})
