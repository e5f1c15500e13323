import { expect, test } from "vitest"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { initTranslations } from "../../core/i18n.ts"
import english from "../../locales/extra/en.json"
import { shownSkills } from "./shown-skills.ts"

test("a skill is found by its translated description", async () => {
  await initTranslations("zh")
  const { skillCreator: description } = english.skills.descriptions
  const skill = { id: "skill-creator", name: "skill-creator", description, enabled: true } as SkillRecord
  expect(shownSkills([skill], "工作方法", "all")).toEqual([skill])
})
