import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { createHostDispatcher } from "../../core/host-api/host-dispatcher.ts"
import { HostApiRegistry } from "../../core/host-api/host-registry.ts"
import type { Parts } from "../../feature.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { getMarketplaceProvider } from "../skills/marketplace/provider.ts"
import { extensionRegistry, extensions } from "./index.ts"

const home = temporaryHome()
const levels = ["debug", "info", "warn", "error"] as const

beforeEach(async () => {
  await extensionRegistry.teardownAll()
  for (const level of levels) vi.spyOn(console, level).mockReset()
  app.getAppPath = () => home.path("project")
})

const logged = (level: (typeof levels)[number]) =>
  vi.mocked(console[level]).mock.calls.map(words => words.join(" "))

function start() {
  const hostRegistry = new HostApiRegistry()
  extensions.host?.({ hostRegistry, gatewayManager: {} } as Parts)
  const dispatch = createHostDispatcher(hostRegistry)
  return (module: string, action: string) => dispatch({ id: "1", module, action })
}

test("without a manifest, the built-in extensions are available from the first request", async () => {
  const ask = start()
  expect(await ask("diagnostics", "acpTrace")).toMatchObject({ ok: true })
  expect(extensionRegistry.getAll().map(({ id }) => id)).toEqual([
    "builtin/fennory-marketplace",
    "builtin/lumarix-skill-marketplace",
    "builtin/diagnostics",
  ])
  expect(getMarketplaceProvider()).toBe(extensionRegistry.get("builtin/lumarix-skill-marketplace"))
})

test("the manifest's extensions are loaded, and broken ones are logged without stopping the others", async () => {
  const extension = (name: string, code: string) => home.write(`project/${name}.mjs`, code)
  extension(
    "weather",
    `export default {
       id: "weather",
       setup() {},
       getHostApiContributions: () => [{ module: "weather", actions: { today: () => "sunny" } }],
     }`,
  )
  extension("throws", `export const extension = { id: "throws", setup() { throw new Error("no key") } }`)
  extension("lacks", `import "left-behind"; export default { id: "lacks", setup() {} }`)
  extension("empty", "export default {}")
  const names = ["gone", "throws", "lacks", "empty", "weather"]
  const main = [
    "not-installed",
    // This package has only types, and nothing to import.
    "@types/node",
    ...names.map(name => home.path(`project/${name}.mjs`)),
    "builtin/diagnostics",
  ]
  home.write("project/tessro-extensions.json", { extensions: { main } })

  const ask = start()
  await expect.poll(() => ask("weather", "today")).toMatchObject({ data: "sunny" })
  expect(await ask("diagnostics", "acpTrace")).toMatchObject({ ok: true })
  expect(getMarketplaceProvider().getCapability()).toMatchObject({ mode: "local-only" })
  expect(logged("error")).toEqual([expect.stringMatching(/"throws" failed to initialize: .*no key/)])
  expect(logged("warn")).toEqual([
    expect.stringMatching(/Failed to load extension "@types\/node"/),
    expect.stringMatching(/lacks\.mjs.*left-behind/),
    expect.stringMatching(/empty\.mjs" does not export a valid Extension/),
  ])
  expect(logged("debug").filter(line => line.includes("not loadable"))).toHaveLength(2)

  await extensionRegistry.teardownAll()
  expect(await ask("weather", "today")).toMatchObject({ ok: false, error: { code: "UNSUPPORTED" } })
})

test("a corrupt manifest is ignored with a warning", async () => {
  home.write("project/tessro-extensions.json", "{ damaged")
  expect(await start()("diagnostics", "acpTrace")).toMatchObject({ ok: true })
  expect(logged("warn")).toEqual([expect.stringContaining("tessro-extensions.json")])
})

test("an extension that is registered during the setup of others is set up once", async () => {
  const late = { id: "late", setup: vi.fn() }
  const setup = async () => void extensionRegistry.register(late)
  extensionRegistry.register({ id: "first", setup })
  await extensionRegistry.initialize({} as never)
  expect(late.setup).toHaveBeenCalledTimes(1)
})

test("an extension whose setup or teardown hangs doesn't block the others", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  onTestFinished(() => void vi.useRealTimers())
  const hangs = () => new Promise<void>(() => {})
  const next = { id: "next", setup: vi.fn(), teardown: vi.fn() }
  extensionRegistry.register({ id: "hangs", setup: hangs, teardown: hangs })
  extensionRegistry.register(next)

  const starting = extensionRegistry.initialize({} as never)
  await vi.runAllTimersAsync()
  await starting
  expect(next.setup).toHaveBeenCalledTimes(1)
  expect(logged("warn")).toEqual([expect.stringMatching(/"hangs"/)])
  extensionRegistry.teardownAll()
  expect(next.teardown).toHaveBeenCalledTimes(1)
})
