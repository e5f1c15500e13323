import { rmSync } from "node:fs"
import { join } from "node:path"
import { beforeEach, expect, it, vi } from "vitest"
import type { AppSettings } from "../../../common/app-settings.ts"
import { app } from "../../../shell/fake-shell.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { ensureManagedPythonInBackground } from "./ensure-python.ts"
import { python } from "./index.ts"
import { isInstalling, stopInstallation } from "./installation.ts"
import { uvActions } from "./python-service.ts"
import { runProgram } from "./run-program.ts"

const mirrors = vi.hoisted((): { env: NodeJS.ProcessEnv } => ({ env: {} }))
vi.mock("../../network/uv-mirrors.ts", () => ({ getUvMirrorEnv: async () => mirrors.env }))

const settings = vi.hoisted((): Partial<AppSettings> => ({}))
vi.mock("../../core/settings/settings-store.ts", () => ({ getAllSettings: async () => settings }))

const home = temporaryHome()
const fakePrograms = join(import.meta.dirname, "testing")
const ownFolder = ".local/share/uv/python"
const fallback = ".brantlix/uv-python"
const record = ".brantlix/tessro/uv-python-install-dir.txt"

beforeEach(() => {
  mirrors.env = {}
  settings.proxyEnabled = false
  vi.stubEnv("PATH", fakePrograms)
  vi.stubEnv("XDG_DATA_HOME", undefined)
  vi.stubEnv("UV_PYTHON_INSTALL_DIR", undefined)
  vi.stubEnv("HTTPS_PROXY", undefined)
  app.isPackaged = true
  app.getResourcesPath = () => home.path("resources")
})

const attempts = () => (home.has("uv-attempts") ? home.read("uv-attempts").trim().split("\n") : [])
const mirror = { UV_PYTHON_INSTALL_MIRROR: "m" }
const stale = "os error 4390"
const inOwn = `folder=${ownFolder}`
const inFallback = `folder=${fallback}`

it.each([
  { name: "at the first attempt", plan: "", made: [`mirror=none ${inOwn}`] },
  { name: "with mirrors", env: mirror, plan: "", made: [`mirror=m ${inOwn}`] },
  {
    name: "without mirrors after they have failed",
    env: mirror,
    plan: "1 2 0 no route",
    made: [`mirror=m ${inOwn}`, `mirror=none ${inOwn}`],
  },
  {
    name: "no second attempt without mirrors",
    plan: "1 2 0 no route",
    made: [`mirror=none ${inOwn}`],
    error: "no route",
  },
  {
    name: "a failure without output",
    plan: "1 2 0",
    made: [`mirror=none ${inOwn}`],
    error: "(no output captured)",
  },
  {
    name: "after a stale folder is cleared",
    env: mirror,
    plan: `1 2 0 ${stale}\n2 2 0 ${stale}`,
    made: [`mirror=m ${inOwn}`, `mirror=none ${inOwn}`, `mirror=m ${inOwn}`],
  },
  {
    name: "only the last failure can mean staleness",
    env: mirror,
    plan: `1 2 0 ${stale}\n2 2 0 no route`,
    made: [`mirror=m ${inOwn}`, `mirror=none ${inOwn}`],
    error: "no route",
  },
  {
    name: "in the fallback folder",
    env: mirror,
    plan: `1 2 0 ${stale}\n2 2 0 ${stale}\n3 2 0 ${stale}`,
    made: [`mirror=m ${inOwn}`, `mirror=none ${inOwn}`, `mirror=m ${inOwn}`, `mirror=m ${inFallback}`],
    inFallback: true,
  },
  {
    name: "all attempts fail",
    plan: `* 2 0 ${stale}`,
    made: [`mirror=none ${inOwn}`, `mirror=none ${inOwn}`, `mirror=none ${inFallback}`],
    error: "Also tried fallback dir",
  },
])("installs Python: $name", async ({ env = {}, plan, made, error, ...expected }) => {
  mirrors.env = env
  home.write("uv-plan", plan && `${plan}\n`)
  home.write(`${ownFolder}/old`, "")
  const response = await uvActions.installAll()
  expect(response).toEqual(
    error ? { success: false, error: expect.stringContaining(error) } : { success: true },
  )
  expect(attempts()).toEqual(made)
  expect(home.has(record)).toBe(expected.inFallback ?? false)
})

it("a failed download doesn't matter if there is another Python", async () => {
  home.write("uv-plan", "* 2 0 no route\n")
  home.write(`${ownFolder}/cpython-3.11/bin/python3.11`, "")
  expect(await uvActions.installAll()).toEqual({ success: true })
})

it("the fallback folder is still used after a restart, until Python is reset", async () => {
  home.write("uv-plan", `1 2 0 ${stale}\n2 2 0 ${stale}\n`)
  home.write(`${ownFolder}/old`, "")
  await uvActions.installAll()
  vi.stubEnv("UV_PYTHON_INSTALL_DIR", undefined)
  await python.start!({} as never)
  await ensureManagedPythonInBackground()
  expect(attempts()).toHaveLength(3)

  const path = home.path(fallback)
  const reset = { success: true, path, fallbackPath: path, removed: true, fallbackRemoved: false }
  expect(await uvActions.resetPython()).toEqual({ ...reset, overrideCleared: true })
  expect([home.has(fallback), home.has(record), process.env.UV_PYTHON_INSTALL_DIR]).toEqual([
    false,
    false,
    undefined,
  ])
  const nothing = { success: true, removed: false, fallbackRemoved: false, overrideCleared: false }
  expect(await uvActions.resetPython()).toMatchObject(nothing)
})

it("concurrent requests share one installation, which blocks a reset and can be stopped", async () => {
  home.write("uv-plan", "1 0 600\n")
  const both = [uvActions.installAll(), uvActions.installAll()]
  await expect.poll(attempts).toHaveLength(1)
  await ensureManagedPythonInBackground()
  expect(await uvActions.resetPython()).toMatchObject({ success: false, error: /being installed/ })
  await stopInstallation()
  const stopped = { success: false, error: expect.stringContaining("stopped") }
  expect(await Promise.all(both)).toEqual([stopped, stopped])
  expect(attempts()).toHaveLength(1)
})

it("a missing Python is installed in the background, but uv isn't", async () => {
  vi.stubEnv("PATH", join(fakePrograms, "pip"))
  await ensureManagedPythonInBackground()
  expect(home.has("resources/bin/uv")).toBe(false)

  vi.stubEnv("PATH", fakePrograms)
  await ensureManagedPythonInBackground()
  await expect.poll(isInstalling).toBe(false)
  expect(home.has(`${ownFolder}/cpython-3.12`)).toBe(true)
})

it("uv is installed with pip, or the error says what works without it", async () => {
  vi.stubEnv("PATH", home.path("nothing"))
  const sentence =
    /Chats work without it\..*\nuv not found in system PATH and bundled binary missing\..*resources\/bin\/uv/
  expect(await uvActions.installAll()).toEqual({
    success: false,
    error: expect.stringMatching(sentence),
  })

  vi.stubEnv("PATH", join(fakePrograms, "pip"))
  vi.stubEnv("PIP_REQUIRE_VIRTUALENV", "1")
  expect(await uvActions.installAll()).toEqual({ success: true })
  expect([home.has("resources/bin/uv"), home.has("resources/bin/.uv-download")]).toEqual([true, false])
})

it("an update keeps uv, also when the version before is removed", async () => {
  home.write("versions/0.1.0/bin/uv", "program")
  app.getResourcesPath = () => home.path("versions/0.2.0")
  await python.start!({} as never)
  rmSync(home.path("versions/0.1.0"), { recursive: true })
  expect(home.read("versions/0.2.0/bin/uv")).toBe("program")
})

it.each([
  ["of the settings", true, "http://settings:1"],
  ["that Tessro was started with", false, "http://outside:1"],
])("uv and Python are downloaded through the proxy %s", async (_, proxyEnabled, proxy) => {
  Object.assign(settings, { proxyEnabled, proxyServer: "settings:1" })
  vi.stubEnv("HTTPS_PROXY", "http://outside:1")
  vi.stubEnv("PATH", join(fakePrograms, "pip"))
  expect(await uvActions.installAll()).toEqual({ success: true })
  expect(home.read("pip-proxy")).toBe(`${proxy}\n`)
  expect(attempts()).toEqual([`mirror=none ${inOwn} proxy=${proxy}`])
})

it.each([
  { name: "the home folder", folder: "" },
  { name: "a symlink to the home folder", folder: "link" },
  { name: "the gateway's state", folder: "state" },
  { name: "the parent folder of the gateway's state", folder: "state/.." },
  { name: "a folder with other files", folder: "tools" },
])("a reset never deletes $name", async ({ folder }) => {
  const { symlinkSync } = await import("node:fs")
  home.write("state/agents", "precious")
  home.write("tools/cpython-3.12/bin/python", "")
  home.write("tools/notes", "")
  symlinkSync(home.path(), home.path("link"))
  vi.stubEnv("BRANTLIX_STATE_DIR", home.path("state"))
  vi.stubEnv("UV_PYTHON_INSTALL_DIR", home.path(folder))
  const refused = { removed: false, error: expect.stringContaining("holds more than Python") }
  expect(await uvActions.resetPython()).toMatchObject(refused)
  expect(home.read("link/state/agents")).toBe("precious")
})

it("uv and pip don't run in the folder in which Tessro was started, which can be somebody else's", async () => {
  const { stdout } = await runProgram("/bin/pwd", [])
  expect(stdout.trim()).toBe("/")
})
