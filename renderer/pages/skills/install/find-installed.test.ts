import { expect, test } from "vitest"
import type { MarketplaceSkill } from "../../../../common/host/skills.ts"
import type { SkillRecord } from "../../../../common/skill-record.ts"
import { findInstalled, hasUpdate } from "./find-installed.ts"
import { isNewerVersion } from "./newer-version.ts"

test.each([
  ["1.2.0", "1.10.0", false],
  ["1.10.0", "1.2.9", true],
  ["v2.0.0-beta", "1.9.9", true],
  ["2.0.0", "v2.0.0+build", false],
  ["latest", "1.0.0", false],
  ["1.0.0", undefined, false],
])("the version %s is newer than %s: %s", (offered, installed, expected) => {
  expect(isNewerVersion(offered, installed)).toBe(expected)
})

const skill = (fields: Partial<SkillRecord>) => fields as SkillRecord
const notes: MarketplaceSkill = { slug: "notes", name: "Notes", version: "1.5.0" }

test("a marketplace skill matches the installed one with its slug, or else with its name", () => {
  const sameName = skill({ id: "mine", slug: "mine", name: "Notes" })
  const same = skill({ id: "other", slug: "notes", name: "Else" })
  expect(findInstalled([sameName, same], notes)).toBe(same)
  expect(findInstalled([sameName], notes)).toBe(sameName)
})

test("an update is compared with the version that was installed, not with the skill's own one", () => {
  const installedVersion = "1.5.0"
  expect(
    hasUpdate(skill({ version: "1.0.0", marketplace: { provider: "", slug: "", installedVersion } }), notes),
  ).toBe(false)
  expect(hasUpdate(skill({ version: "1.0.0" }), notes)).toBe(true)
})
