import { expect, test } from "vitest"
import type { SkillConfigUpdate } from "../../../common/host/skills.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { removeSkillConfigs, updateSkillConfig, updateSkillConfigs } from "./entries.ts"

const home = temporaryHome()
const file = ".brantlix/brantlix.json"

test.each<[string, object | undefined, SkillConfigUpdate[], object | undefined]>([
  ["a new entry", undefined, [{ skillKey: " a ", enabled: false }], { a: { enabled: false } }],
  ["a blank key is ignored", undefined, [{ skillKey: " ", enabled: false }], undefined],
  [
    "texts are trimmed, and other fields stay",
    { a: { enabled: true, note: 1 } },
    [{ skillKey: "a", apiKey: " k ", env: { " A ": " b ", C: " ", " ": "d" } }],
    { a: { enabled: true, note: 1, apiKey: "k", env: { A: "b" } } },
  ],
  [
    "an entry without settings is removed",
    { a: { apiKey: "k", note: 1 } },
    [{ skillKey: "a", apiKey: " " }],
    undefined,
  ],
  [
    "several skills at once",
    { a: { env: { A: "b" } }, b: { enabled: true } },
    [
      { skillKey: "a", env: { A: "" } },
      { skillKey: "b", enabled: false },
      { skillKey: "constructor", enabled: true },
    ],
    { b: { enabled: false }, constructor: { enabled: true } },
  ],
])("skill settings are updated: %s", async (_what, entries, updates, expected) => {
  home.write(file, { other: 1, ...(entries && { skills: { entries } }) })
  expect(await updateSkillConfigs(updates)).toEqual({ success: true })
  const { other, skills } = home.readJson(file)
  expect({ other, skills }).toEqual({ other: 1, skills: expected && { entries: expected } })
})

test("skill settings are removed, and the file isn't written if there are none", async () => {
  const text = JSON.stringify({ skills: { load: {}, entries: { a: { enabled: true } } } })
  home.write(file, text)
  expect(await removeSkillConfigs(["b", " "])).toEqual({ success: true, removed: 0 })
  expect(home.read(file)).toBe(text)
  expect(await removeSkillConfigs(["b", "a ", "a"])).toEqual({ success: true, removed: 1 })
  expect(home.readJson(file).skills).toEqual({ load: {} })
})

test("a corrupt configuration stays unchanged, and the error says how to repair it", async () => {
  home.write(file, '{ "skills": ')
  const failure = {
    success: false,
    error: expect.stringMatching(/brantlix\.json is damaged .* Correct the file, or press "Run Doctor Fix"/),
  }
  expect(await updateSkillConfig("a", { enabled: false })).toEqual(failure)
  expect(await removeSkillConfigs(["a"])).toEqual({ ...failure, removed: 0 })
  expect(home.read(file)).toBe('{ "skills": ')
})
