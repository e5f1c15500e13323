import { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { isOnNetworkDrive } from "../../../core/files/network-drives.ts"
import { getBrantlixPackageDir } from "../../config/paths.ts"
import { dirSignature } from "../cache/signatures.ts"
import { cleanStalePluginRuntimeDeps } from "./runtime-deps.ts"
import { cleanStraySkillSymlinks } from "./skill-links.ts"

vi.mock("../../../core/files/network-drives.ts", { spy: true })

let home: string
const at = (path: string) => join(home, path)
const link = (path: string, target: string) => {
  mkdirSync(dirname(at(path)), { recursive: true })
  symlinkSync(target, at(path))
}

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "cleanups-"))
  vi.stubEnv("HOME", home)
})

test("symlinks that lead out of the folders for skills are removed, but not their targets", () => {
  mkdirSync(at(".agents/skills/pdf"), { recursive: true })
  writeFileSync(at(".agents/skills/pdf/SKILL.md"), "")
  mkdirSync(at(".brantlix/skills/own"), { recursive: true })
  link(".brantlix/skills/pdf", at(".agents/skills/pdf"))
  link(".brantlix/skills/alias", "own")
  link(".brantlix/skills/unplugged", "/media/usb/skill")
  link(".brantlix/workspace/skills/pdf", at(".agents/skills/pdf"))
  expect(cleanStraySkillSymlinks()).toEqual({ removed: ["pdf", "pdf"], examined: 4, failed: 0 })
  expect(readdirSync(at(".brantlix/skills")).sort()).toEqual(["alias", "own", "unplugged"])
  expect(existsSync(at(".agents/skills/pdf/SKILL.md"))).toBe(true)
})

test("a workspace whose folder for skills is a link to the home folder loses the user no links there", () => {
  mkdirSync(at(".brantlix/workspace"), { recursive: true })
  link("photos", tmpdir())
  link(".brantlix/workspace/skills", home)
  expect(cleanStraySkillSymlinks().removed).toEqual([])
  expect(existsSync(at("photos"))).toBe(true)
})

test("a folder for skills on a network drive isn't accessed, since that may not respond", () => {
  link(".brantlix/skills/pdf", at("."))
  vi.mocked(isOnNetworkDrive).mockReturnValue(true)
  onTestFinished(() => void vi.mocked(isOnNetworkDrive).mockReset())
  expect(cleanStraySkillSymlinks()).toEqual({ removed: [], examined: 0, failed: 0 })
  expect(dirSignature(at(".brantlix/skills"))).toBe("missing")
})

test("caches with a symlink into another gateway are removed", async () => {
  const deps = ".brantlix/plugin-runtime-deps"
  const old = "/opt/old/node_modules/.pnpm/brantlix@2026.6.5/node_modules/brantlix/dist"
  link(`${deps}/brantlix-old/deep/er/link`, old)
  link(`${deps}/brantlix-new/link`, join(getBrantlixPackageDir(), "plugin-sdk"))
  link(`${deps}/of-somebody-else/link`, old)
  expect(await cleanStalePluginRuntimeDeps()).toMatchObject({ removed: ["brantlix-old"], failed: 0 })
  expect(readdirSync(at(deps)).sort()).toEqual(["brantlix-new", "of-somebody-else"])
})
