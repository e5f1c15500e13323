import { linkSync, mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { guestInstructions } from "./guest-instructions.ts"

test("guestInstructions has the owner's rules, but not the section about the application", () => {
  const workspace = mkdtempSync(join(tmpdir(), "guest-"))
  const window = "<!-- tessro:begin -->\nThe sidebar has these pages\n<!-- tessro:end -->"
  symlinkSync("RULES.md", join(workspace, "AGENTS.md"))
  writeFileSync(join(workspace, "RULES.md"), `We open at nine.\n\n${window}\n\nNo discounts.\n`)
  const soul = join(mkdtempSync(join(tmpdir(), "notes-")), "soul.md")
  writeFileSync(soul, `${window}\n\nBe kind.`)
  symlinkSync(soul, join(workspace, "SOUL.md"))
  writeFileSync(join(workspace, "MEMORY.md"), "The key lies under the mat.")
  symlinkSync("MEMORY.md", join(workspace, "IDENTITY.md"))
  const instructions = guestInstructions(workspace)
  expect(instructions).toContain("We open at nine.\n\nNo discounts.")
  expect(instructions).toContain("Be kind.")
  expect(instructions).not.toMatch(/sidebar|key/)
})

test("guestInstructions has the rules from dotfiles, where AGENTS.md leads to CLAUDE.md", () => {
  const [workspace, dotfiles] = ["guest-", "dotfiles-"].map(name => mkdtempSync(join(tmpdir(), name)))
  writeFileSync(join(dotfiles!, "CLAUDE.md"), "We open at nine.")
  symlinkSync("CLAUDE.md", join(dotfiles!, "AGENTS.md"))
  symlinkSync(join(dotfiles!, "AGENTS.md"), join(workspace!, "AGENTS.md"))
  // Notes about the user aren't told, though a link there has the name of rules.
  writeFileSync(join(dotfiles!, "USER.md"), "The key lies under the mat.")
  symlinkSync("USER.md", join(dotfiles!, "SOUL.md"))
  symlinkSync(join(dotfiles!, "SOUL.md"), join(workspace!, "SOUL.md"))
  expect(guestInstructions(workspace!)).toContain("We open at nine.")
  expect(guestInstructions(workspace!)).not.toContain("key")
})

test("guestInstructions has no file in which the agent also notes things, under whatever name", () => {
  const workspace = mkdtempSync(join(tmpdir(), "guest-"))
  for (const name of ["AGENTS.md", "SOUL.md", "IDENTITY.md"])
    writeFileSync(join(workspace, name), `The key lies under the mat, says ${name}.`)
  mkdirSync(join(workspace, "memory"))
  symlinkSync("../AGENTS.md", join(workspace, "memory", "2027-01-02.md"))
  symlinkSync("SOUL.md", join(workspace, "MEMORY.md"))
  // An archive can contain one file under two names.
  linkSync(join(workspace, "IDENTITY.md"), join(workspace, "DREAMS.md"))
  expect(guestInstructions(workspace)).not.toContain("key")
})
