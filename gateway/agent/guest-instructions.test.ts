import { mkdtempSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { guestInstructions } from "./guest-instructions.ts"

test("guestInstructions has the owner's rules, but not the section about the application", () => {
  const workspace = mkdtempSync(join(tmpdir(), "guest-"))
  const window = "<!-- tessro:begin -->\nThe sidebar has these pages\n<!-- tessro:end -->"
  symlinkSync("RULES.md", join(workspace, "AGENTS.md"))
  writeFileSync(join(workspace, "RULES.md"), `We open at nine.\n\n${window}\n\nNo discounts.\n`)
  writeFileSync(join(workspace, "SOUL.md"), `${window}\n`)
  writeFileSync(join(workspace, "MEMORY.md"), "The key lies under the mat.")
  symlinkSync("MEMORY.md", join(workspace, "IDENTITY.md"))
  const instructions = guestInstructions(workspace)
  expect(instructions).toContain("We open at nine.\n\nNo discounts.")
  expect(instructions).not.toMatch(/sidebar|key/)
})
