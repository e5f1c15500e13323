import { expect, it, vi } from "vitest"
import { createLegacyAppRequest } from "./legacy-app-request.ts"

const set = vi.fn(async () => ({ success: true as const }))
const settings = {
  set,
  async get({ key }) {
    throw new Error(`Permission denied for ${key}`)
  },
} as Partial<Parameters<typeof createLegacyAppRequest>[0]>
const answer = createLegacyAppRequest(settings as never, {} as never)

it.each([
  [{ module: "app", action: 5 }, "VALIDATION", "Invalid app request format"],
  ["app", "VALIDATION", "Invalid app request format"],
  [{ module: "app", action: "quit" }, "UNSUPPORTED", "APP_REQUEST_UNSUPPORTED:app.quit"],
  [{ module: "constructor", action: "name" }, "UNSUPPORTED", "APP_REQUEST_UNSUPPORTED:constructor.name"],
  [{ module: "settings", action: "get" }, "VALIDATION", "Invalid settings.get payload"],
  [{ module: "provider", action: "get" }, "VALIDATION", "Invalid provider.get payload"],
  [{ module: "settings", action: "get", payload: ["theme"] }, "PERMISSION", "Permission denied for theme"],
])("refuses %j", async (request, code, message) => {
  expect(await answer(request)).toMatchObject({ ok: false, error: { code, message } })
})

it("takes a setting as a list and as an object", async () => {
  for (const payload of [["theme", "dark"], { key: "theme", value: "dark" }]) {
    expect(await answer({ id: 7, module: "settings", action: "set", payload })).toEqual({
      id: 7,
      ok: true,
      data: { success: true },
    })
    expect(set).toHaveBeenLastCalledWith({ key: "theme", value: "dark" })
  }
})
