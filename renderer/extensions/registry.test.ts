import { beforeEach, expect, test, vi } from "vitest"
import type { SendContext } from "./extension.ts"
import { RendererExtensionRegistry } from "./registry.ts"

let registry: RendererExtensionRegistry
beforeEach(() => {
  registry = new RendererExtensionRegistry()
  vi.spyOn(console, "warn").mockReturnValue()
  vi.spyOn(console, "error").mockReturnValue()
})

test("the first hook that rejects a message keeps the later ones from running", async () => {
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

test("an extension that fails at start or end doesn't affect others, and a duplicate id is ignored", async () => {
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

test("settings sections are sorted by their order, which is 100 by default", () => {
  const sections = [{ order: 101 }, { name: "absent" }, { order: 100 }, { order: 5 }]
  registry.register({ id: "a", settings: { sections } })
  expect(registry.getExtraSettingsSections()).toEqual(
    [5, undefined, 100, 101].map(order => expect.objectContaining(order ? { order } : { name: "absent" })),
  )
})
