import { mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { guestInstructions } from "./guest-instructions.ts"

test("guestInstructions has the owner's rules, but not the section about the application", () => {
  const workspace = mkdtempSync(join(tmpdir(), "guest-"))
  const window = "<!-- tessro:begin -->\nThe sidebar has these pages\n<!-- tessro:end -->"
  writeFileSync(join(workspace, "AGENTS.md"), `We open at nine.\n\n${window}\n\nNo discounts.\n`)
  writeFileSync(join(workspace, "SOUL.md"), `${window}\n`)
  const instructions = guestInstructions(workspace)
  expect(instructions).toContain("We open at nine.\n\nNo discounts.")
  expect(instructions).not.toContain("sidebar")
})
