import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { isDriveResponsive, requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { openSessionFolder } from "../../sessions/workspaces.ts"
import { findSkills } from "./find-skills.ts"

vi.mock("../../core/files/network-drives.ts", { spy: true })

let home = ""

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "skills-"))
  vi.stubEnv("HOME", home)
  vi.stubEnv("USERPROFILE", home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

function put(folder: string, text = "") {
  mkdirSync(join(home, folder), { recursive: true })
  writeFileSync(join(home, folder, "SKILL.md"), text)
}

test("findSkills takes the first skill with a key, and skips hidden and linked folders", () => {
  const key = '---\nmetadata: { "brantlix": { "skillKey": "Report" } }\n---\n'
  put(".brantlix/skills/report")
  put("work/.agents/skills/weekly", key)
  put(".agents/skills/report")
  put(".agents/skills/letter")
  put(".brantlix/skills/letter")
  put(".brantlix/skills/.hidden")
  put(".brantlix/skills/node_modules")
  put(".brantlix/skills/long", "x".repeat(256_001))
  put("elsewhere/secret")
  symlinkSync(join(home, "elsewhere/secret"), join(home, ".brantlix/skills/secret"))
  symlinkSync("gone", join(home, ".brantlix/skills/broken"))
  writeFileSync(join(home, ".git-credentials"), "https://me:password@example.com")
  mkdirSync(join(home, ".brantlix/skills/theirs"))
  symlinkSync("../../../.git-credentials", join(home, ".brantlix/skills/theirs/SKILL.md"))
  const found = findSkills([join(home, "work")]).map(({ key, source, description }) => [
    key,
    source,
    description,
  ])
  expect(found).toEqual([
    ["Report", "agents-skills-project", "No description available."],
    ["letter", "agents-skills-personal", "No description available."],
    ["long", "brantlix-managed", "Description unavailable (SKILL.md exceeds size limit)."],
    ["skill-creator", "brantlix-bundled", expect.any(String)],
  ])
})

test("a run does without the skills on a network drive that doesn't respond, until it is back", async () => {
  put(".brantlix/skills/report")
  const keys = () => findSkills([]).map(({ key }) => key)
  vi.mocked(isDriveResponsive).mockImplementation(async path => !path.endsWith(".brantlix/skills"))
  await openSessionFolder("agent:main:main")
  expect(keys()).toEqual(["skill-creator"])
  vi.mocked(isDriveResponsive).mockRestore()
  await openSessionFolder("agent:main:main")
  expect(keys()).toEqual(["report", "skill-creator"])
})

test("no run begins while an instruction file is a link to a network drive that doesn't respond", async () => {
  vi.mocked(requireResponsiveDrive).mockImplementation(async path => {
    if (path.endsWith(".brantlix/workspace/SOUL.md")) throw new Error("no answer")
  })
  await expect(openSessionFolder("agent:main:main")).rejects.toThrow("no answer")
  vi.mocked(requireResponsiveDrive).mockRestore()
})
