import { execFileSync } from "node:child_process"
import { mkdir, readdir, rename, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { logger } from "../../core/logger.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { finishInterruptedInstalls, installSkillFolder } from "./install-skill.ts"

vi.mock("node:fs/promises", { spy: true })

const home = temporaryHome()
const skillsDir = ".brantlix/skills"
const place = (slug: string) => home.path(skillsDir, slug)
const mark = { slug: "report", version: "1" }

const makeNew = async (draft: string) => {
  await mkdir(join(draft, "inner"))
  await writeFile(join(draft, "inner", "SKILL.md"), "new")
  return join(draft, "inner")
}

test("installing replaces an installed skill, and backs up one of the user's own", async () => {
  home.write(`${skillsDir}/report/SKILL.md`, "old")
  home.write(`${skillsDir}/report/.tessro-preinstalled.json`, mark)
  await installSkillFolder(place("report"), makeNew)
  expect(home.has(".brantlix/skill-workshop")).toBe(false)

  home.write(`${skillsDir}/report/SKILL.md`, "my own")
  await installSkillFolder(place("report"), makeNew)
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("new")
  expect(home.read(".brantlix/skill-workshop/previous/report/SKILL.md")).toBe("my own")
  expect(await readdir(home.path(skillsDir))).toEqual(["report"])
})

test("a failed install changes nothing", async () => {
  home.write(`${skillsDir}/report/SKILL.md`, "old")
  home.write("elsewhere/SKILL.md", "linked")
  await symlink(home.path("elsewhere"), place("linked"))
  const failing = async (draft: string) => {
    await makeNew(draft)
    throw new Error("disk full")
  }
  await expect(installSkillFolder(place("report"), failing)).rejects.toThrow("disk full")
  await expect(installSkillFolder(place("report"), async draft => join(draft, "gone"))).rejects.toThrow(
    "ENOENT",
  )
  await expect(installSkillFolder(place("linked"), makeNew)).rejects.toThrow(
    "Existing skill path is a symbolic link",
  )
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("old")
  expect(home.read("elsewhere/SKILL.md")).toBe("linked")
  expect(await readdir(home.path(skillsDir))).toEqual(["linked", "report"])
})

const id = "6f9619ff-8b86-4d01-b42d-00cf4fc964ff"

test("the next start completes or reverts an interrupted install", async () => {
  home.write(`${skillsDir}/.tessro-install-half-${id}/skill.zip`, "half")
  home.write(`${skillsDir}/.tessro-backup-waiting-one-${id}/SKILL.md`, "waits")
  home.write(`${skillsDir}/.tessro-backup-report-${id}/SKILL.md`, "my own")
  home.write(`${skillsDir}/report/SKILL.md`, "new")
  home.write(`${skillsDir}/.git/config`, "")
  await finishInterruptedInstalls(home.path(skillsDir))
  expect((await readdir(home.path(skillsDir))).sort()).toEqual([".git", "report", "waiting-one"])
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("new")
  expect(home.read(".brantlix/skill-workshop/previous/report/SKILL.md")).toBe("my own")
})

test.each([".", ".."])("a stranger's folder can't pose as an interrupted install of %j", async name => {
  home.write(`${skillsDir}/.tessro-backup-${name}-${id}/previous`, "theirs")
  await finishInterruptedInstalls(home.path(skillsDir))
  expect(home.has(".brantlix/skill-workshop")).toBe(false)
})

test("a replaced skill that can't be copied stays, and leaves no half copy at each start", async () => {
  const backup = `${skillsDir}/.tessro-backup-report-${id}`
  home.write(`${backup}/SKILL.md`, "my own")
  execFileSync("mkfifo", [home.path(backup, "pipe")])
  home.write(`${skillsDir}/report/SKILL.md`, "new")
  vi.spyOn(logger, "warn").mockReturnValue()
  vi.mocked(rename).mockRejectedValueOnce(new Error("EXDEV: the skills are on another disk"))
  await finishInterruptedInstalls(home.path(skillsDir))
  expect(home.read(`${backup}/SKILL.md`)).toBe("my own")
  expect(home.has(".brantlix/skill-workshop/previous/report")).toBe(false)

  // On the same disk it is moved, whatever it contains.
  vi.resetModules()
  const { finishInterruptedInstalls: startAgain } = await import("./install-skill.ts")
  await startAgain(home.path(skillsDir))
  expect(home.read(".brantlix/skill-workshop/previous/report/SKILL.md")).toBe("my own")
})
