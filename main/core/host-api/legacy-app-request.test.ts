import { expect, it, vi } from "vitest"
import { createHostCaller } from "./call-host.ts"
import { HostApiRegistry } from "./host-registry.ts"
import { createLegacyAppRequest } from "./legacy-app-request.ts"

const set = vi.fn(() => ({ success: true as const }))
const setAutoDownload = vi.fn(() => ({ success: true as const }))
const registry = new HostApiRegistry()
registry.registerCoreServices({
  settings: {
    set,
    get({ key }) {
      throw new Error(`Permission denied for ${key}`)
    },
  },
  updates: { setAutoDownload },
})
const handleRequest = createLegacyAppRequest(createHostCaller(registry), {} as never)

it.each([
  [{ module: "app", action: 5 }, "VALIDATION", "Invalid app request format"],
  ["app", "VALIDATION", "Invalid app request format"],
  [{ module: "app", action: "quit" }, "UNSUPPORTED", "APP_REQUEST_UNSUPPORTED:app.quit"],
  [{ module: "constructor", action: "name" }, "UNSUPPORTED", "APP_REQUEST_UNSUPPORTED:constructor.name"],
  [{ module: "settings", action: "get" }, "VALIDATION", "Invalid settings.get payload"],
  [{ module: "provider", action: "get" }, "VALIDATION", "Invalid provider.get payload"],
  [{ module: "update", action: "setChannel" }, "VALIDATION", "Invalid update.setChannel payload"],
  [{ module: "settings", action: "get", payload: ["theme"] }, "PERMISSION", "Permission denied for theme"],
])("the legacy request %j fails with its error code", async (request, code, message) => {
  expect(await handleRequest(request)).toMatchObject({ ok: false, error: { code, message } })
})

it.each([
  ["settings", "set", set, { key: "theme", value: "dark" }, ["theme", "dark"]],
  ["update", "setAutoDownload", setAutoDownload, { enable: false }, false],
])("%s.%s takes its payload as an object or as bare values", async (module, action, asked, record, bare) => {
  for (const payload of [record, bare]) {
    expect(await handleRequest({ id: 7, module, action, payload })).toEqual({
      id: 7,
      ok: true,
      data: { success: true },
    })
    expect(asked).toHaveBeenLastCalledWith(record)
  }
})
