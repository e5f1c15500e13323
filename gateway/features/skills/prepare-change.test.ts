import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { prepareChange } from "./prepare-change.ts"
import { workshopInput } from "./workshop-input.ts"

const file = (path: string) => ({ skill: "report", content: "# A", files: [{ path, content: "" }] })

test.each([
  { skill: "../report", content: "# A" },
  { skill: "a/b", content: "# A" },
  { skill: "..", content: "# A" },
  { skill: "", content: "# A" },
  file("../other/SKILL.md"),
  file("/etc/passwd"),
  file("a\\..\\b"),
  file("Skill.md"),
])("skill_workshop refuses the skill $skill with the files $files", input => {
  expect(workshopInput.safeParse({ action: "apply", ...input }).success).toBe(false)
})

test("skill_workshop doesn't write through a link that leads out of the skill", async () => {
  const home = mkdtempSync(join(tmpdir(), "workshop-"))
  vi.stubEnv("HOME", home)
  vi.stubEnv("USERPROFILE", home)
  try {
    const folder = join(home, ".brantlix", "skills", "report")
    mkdirSync(folder, { recursive: true })
    symlinkSync(home, join(folder, "notes"))
    const input = workshopInput.parse({ action: "apply", ...file("notes/a.md") })
    expect(() => prepareChange(input)).toThrow("leads out of the skill")
    symlinkSync(home, join(home, ".brantlix", "skills", "linked"))
    expect(() => prepareChange({ ...input, skill: "linked" })).toThrow("leads out of")
    const { make } = prepareChange(workshopInput.parse({ action: "apply", ...file("later/a.md") }))
    symlinkSync(home, join(folder, "later"))
    await expect(make()).rejects.toThrow("by somebody else")
    expect(existsSync(join(home, "a.md"))).toBe(false)
  } finally {
    vi.unstubAllEnvs()
    rmSync(home, { recursive: true })
  }
})
