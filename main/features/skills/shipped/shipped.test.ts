/*
 * Checks how shipped skills are installed, how the gateway's own skills are trimmed and when the
 * search skill is disabled, judging by the files left in a temporary home folder. The installation
 * tests use the real list of shipped skills, so they need `knowledge-base` to be in it, with its
 * source folder present and automatic enabling on.
 */
import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { uninstall } from "../marketplace/installed-skills.ts"
import { installPreinstalledSkills } from "./preinstalled-skills.ts"
import { disableUnavailableSearchSkill } from "./search-skill.ts"
import { trimBundledSkillsAndConfigs } from "./trim-gateway-skills.ts"

const home = temporaryHome()
const config = ".brantlix/brantlix.json"
const skill = ".brantlix/skills/knowledge-base"
/**
 * Reads the file anew at each call, so it shows the settings as they are after the latest step.
 */
const entries = () => home.readJson(config).skills?.entries

test("a shipped skill is installed and enabled only once", async () => {
  await installPreinstalledSkills()
  expect(home.read(`${skill}/SKILL.md`)).toContain("知识库")
  expect(home.readJson(`${skill}/.tessro-preinstalled.json`)).toMatchObject({ slug: "knowledge-base" })
  expect(entries()).toEqual({ "knowledge-base": { enabled: true } })

  // Imitates a user who has disabled and edited the skill. The second installation must respect
  // both changes.
  home.write(config, { skills: { entries: { "knowledge-base": { enabled: false } } } })
  home.write(`${skill}/SKILL.md`, "changed")
  await installPreinstalledSkills()
  expect(home.read(`${skill}/SKILL.md`)).toBe("changed")
  expect(entries()).toEqual({ "knowledge-base": { enabled: false } })
})

test("a shipped skill that the user has removed is reinstalled, but disabled", async () => {
  await installPreinstalledSkills()
  await uninstall("knowledge-base")
  expect(home.has(skill)).toBe(false)
  // The folder is gone, so `install` reports the skill as new and its slug goes to
  // `enableNewSkills` again. It still has to end up disabled, as the user didn't want it.
  await installPreinstalledSkills()
  expect(home.has(skill)).toBe(true)
  expect(entries()).toEqual({ "knowledge-base": { enabled: false } })
})

test("a skill of the user's own with a shipped one's name stays unchanged", async () => {
  home.write(`${skill}/SKILL.md`, "my own")
  await installPreinstalledSkills()
  expect(home.read(`${skill}/SKILL.md`)).toBe("my own")
  expect(home.has(`${skill}/.tessro-preinstalled.json`)).toBe(false)
  // With no skill to enable, not even a settings file is created.
  expect(home.has(config)).toBe(false)
})

test("only one of the gateway's skills is kept, and the user's skills keep their settings", async () => {
  // `skill-creator` is on the list of kept skills, while `weather` and `mine` are to be removed
  // from the package. `notes`, created below without a SKILL.md, isn't taken for a skill and
  // stays.
  for (const name of ["skill-creator", "weather", "mine"]) home.write(`package/${name}/SKILL.md`, "")
  home.write("package/notes/readme.md", "")
  home.write(".brantlix/skills/mine/SKILL.md", "")
  const on = { enabled: true }
  home.write(config, { skills: { entries: { weather: on, mine: on, other: on } } })
  await trimBundledSkillsAndConfigs(home.path("package"))
  const left = ["skill-creator", "weather", "mine", "notes"].filter(name => home.has(`package/${name}`))
  expect(left).toEqual(["skill-creator", "notes"])
  // Only `weather` loses its entry. `mine` was removed from the package too, but the user has a
  // skill of that name, and `other` was never in the package.
  expect(entries()).toEqual({ mine: on, other: on })
})

// Each row gives the skill's entry, the commands that can be found and whether the skill is to be
// disabled.
test.each<[string, object, string[], boolean]>([
  ["without a key", { enabled: true }, [], true],
  ["with a key", { enabled: true, apiKey: "k" }, [], false],
  ["with a key in its variables", { enabled: true, env: { TAVILY_API_KEY: "k" } }, [], false],
  ["with its command", { enabled: true }, ["tvly"], false],
  ["already disabled", { enabled: false }, [], false],
])("the search skill is disabled only if it can't work: %s", async (_what, entry, commands, isOff) => {
  home.write(config, { skills: { entries: { "tavily-search": entry } } })
  const commandAvailable = vi.fn(async (name: string) => commands.includes(name))
  // The empty `env` keeps a key in the real environment from changing the outcome.
  expect(await disableUnavailableSearchSkill({ env: {}, commandAvailable })).toBe(isOff)
  expect(entries()["tavily-search"]).toEqual({ ...entry, ...(isOff && { enabled: false }) })
})
