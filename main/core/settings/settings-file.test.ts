import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { app, safeStorage } from "../../../shell/fake-shell.ts"
import { defaultSettings } from "./default-settings.ts"
import { openSettings } from "./settings-file.ts"

let folder: string
let path: string
const inFile = () => JSON.parse(readFileSync(path, "utf8"))

beforeEach(() => {
  vi.restoreAllMocks()
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockReturnValue()
  folder = mkdtempSync(join(tmpdir(), "settings-"))
  path = join(folder, "settings.json")
})

test("the first run writes every setting, and encrypts the token", () => {
  vi.spyOn(app, "getPreferredSystemLanguages").mockReturnValue(["ja_JP", "en"])
  const { gatewayToken } = openSettings(path).all()
  expect(gatewayToken).toMatch(/^tessro-[0-9a-f]{32}$/)
  expect(Object.keys(inFile()).sort()).toEqual([...Object.keys(defaultSettings()), "gatewayToken"].sort())
  expect(inFile()).toMatchObject({ language: "ja", gatewayToken: expect.stringMatching(/^enc:v1:/) })
  expect(readFileSync(path, "utf8")).not.toContain(gatewayToken)
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(openSettings(path).all().gatewayToken).toBe(gatewayToken)
})

test("reading and changing other settings doesn't access the key ring", () => {
  const keyRing = vi.spyOn(safeStorage, "isEncryptionAvailable")
  const settings = openSettings(path)
  settings.patch({ theme: "dark" })
  expect(settings.all().theme).toBe("dark")
  expect(keyRing).not.toHaveBeenCalled()
})

test("an unavailable key ring is asked once, not at each reading of the token", () => {
  const keyRing = vi.spyOn(safeStorage, "isEncryptionAvailable").mockReturnValue(false)
  const settings = openSettings(path)
  const { gatewayToken } = settings.all()
  expect(settings.all().gatewayToken).toBe(gatewayToken)
  expect(keyRing).toHaveBeenCalledOnce()
  settings.patch({ gatewayToken: "tessro-mine" })
  expect(settings.all().gatewayToken).toBe("tessro-mine")
  expect(inFile().gatewayToken).toBe("tessro-mine")
})

test("an older file keeps its values, gets the missing settings, and its token is encrypted", () => {
  writeFileSync(path, JSON.stringify({ theme: "dark", gatewayToken: "tessro-old", fromTheFuture: 1 }))
  const settings = openSettings(path)
  expect(settings.all()).toMatchObject({ theme: "dark", gatewayToken: "tessro-old", gatewayPort: 18789 })
  expect(inFile()).toMatchObject({ theme: "dark", sidebarCollapsed: false, fromTheFuture: 1 })
  expect(inFile().gatewayToken).toMatch(/^enc:v1:/)
})

test.each(["enc:v1:AAAA", 7])("a token that can't be read (%j) is replaced with a new one", kept => {
  writeFileSync(path, JSON.stringify({ gatewayToken: kept }))
  const { gatewayToken } = openSettings(path).all()
  expect(gatewayToken).toMatch(/^tessro-/)
  expect(openSettings(path).all().gatewayToken).toBe(gatewayToken)
})

test("a run without the key ring doesn't overwrite the stored token", () => {
  const { gatewayToken } = openSettings(path).all()
  const keyRing = vi.spyOn(safeStorage, "isEncryptionAvailable").mockReturnValue(false)
  vi.spyOn(safeStorage, "decryptString").mockImplementationOnce(() => {
    throw new Error("The key ring is not available.")
  })
  expect(openSettings(path).all().gatewayToken).not.toBe(gatewayToken)
  keyRing.mockRestore()
  expect(openSettings(path).all().gatewayToken).toBe(gatewayToken)
})

test("a reset restores the defaults and replaces the token", () => {
  writeFileSync(path, JSON.stringify({ theme: "dark", gatewayToken: "tessro-old" }))
  const settings = openSettings(path)
  settings.reset()
  expect(settings.all().theme).toBe("system")
  expect(settings.all().gatewayToken).toMatch(/^tessro-[0-9a-f]{32}$/)
})

test("patching a setting with undefined restores its default, and a folder's name may contain dots", () => {
  const settings = openSettings(path)
  settings.patch({ workspaceLabels: { "/home/a.b/c": "C" }, theme: "dark" })
  settings.patch({ theme: undefined })
  expect(settings.all()).toMatchObject({ workspaceLabels: { "/home/a.b/c": "C" }, theme: "system" })
})

test.each(["", "[]", '{"theme": "da'])(
  "a corrupt file (%j) is set aside, and the defaults are used",
  corruptText => {
    writeFileSync(path, corruptText)
    writeFileSync(`${path}.tessro-corrupt`, "an earlier one")
    const settings = openSettings(path)
    expect(settings.all().theme).toBe("system")
    expect(inFile().theme).toBe("system")
    const kept = `${path}.tessro-corrupt.2`
    expect(readFileSync(kept, "utf8")).toBe(corruptText)
    expect([settings.takeCorruptFile(), settings.takeCorruptFile()]).toEqual([kept, undefined])
  },
)

test("a file with a byte order mark isn't corrupt", () => {
  writeFileSync(path, '\uFEFF{ "theme": "dark" }')
  expect(openSettings(path).all().theme).toBe("dark")
  expect(readdirSync(folder)).toEqual(["settings.json"])
})

test("a symlinked settings file is written at its target", () => {
  const elsewhere = join(folder, "dotfiles.json")
  writeFileSync(elsewhere, '{ "theme": "dark" }')
  symlinkSync(elsewhere, path)
  openSettings(path).patch({ theme: "light" })
  expect(JSON.parse(readFileSync(elsewhere, "utf8")).theme).toBe("light")
})

test("a folder in place of the settings file is set aside", () => {
  mkdirSync(join(path, "mine"), { recursive: true })
  openSettings(path).patch({ theme: "dark" })
  expect(inFile().theme).toBe("dark")
  expect(readdirSync(`${path}.tessro-corrupt`)).toEqual(["mine"])
})

test("a file that can't be read is never overwritten", () => {
  // Nobody can follow a link to itself, not even root.
  symlinkSync(path, path)
  const settings = openSettings(path)
  expect(settings.all().theme).toBe("system")
  expect(settings.all().gatewayToken).toBe(settings.all().gatewayToken)
  expect(() => settings.patch({ theme: "dark" })).toThrow()
  expect(readdirSync(folder)).toEqual(["settings.json"])
})
