/*
 * Runs the marketplace actions against a local server and a temporary home folder. `platform`
 * directs the provider's requests to that server, `rpc` records the calls meant for the gateway,
 * and `home` holds the skills and settings that the tests write and check. The server and the
 * current provider outlive a single test, so `beforeEach` empties the list of requests and sets a
 * new provider.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest"
import { shell } from "#shell"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { listLocalSkills } from "../discovery/local-skills.ts"
import { startSkillServer } from "../testing/skill-server.ts"
import { zip } from "../testing/zip.ts"
import { createLumarixSkillMarketplace } from "./lumarix-marketplace.ts"
import { marketplaceActions } from "./marketplace-service.ts"
import { noMarketplace, setMarketplaceProvider } from "./provider.ts"

const home = temporaryHome()
const server = await startSkillServer()
afterAll(() => server.close())

const { fennoryCapability, fennoryInstall, fennoryList, fennorySearch, fennoryUninstall } = marketplaceActions
const done = { success: true }
const failed = (error: string) => ({ success: false, error })
const skillsDir = ".brantlix/skills"
const config = ".brantlix/brantlix.json"

const requestPlatformApi = (path: string, options?: RequestInit) => fetch(server.url + path, options)
const platform = {
  hasPlatformUrl: () => true,
  hasPlatformApiKey: () => true,
  requestPlatformApi,
  requestPlatformApiJson: async (path: string) => (await requestPlatformApi(path)).json(),
}
const rpc = vi.fn(async (..._call: unknown[]) => ({}))

beforeEach(() => {
  // Emptied in place, so that whoever holds this array sees it empty too. Otherwise a request of
  // an earlier test could satisfy a later expectation.
  server.requests.length = 0
  setMarketplaceProvider(createLumarixSkillMarketplace({ rpc }, platform))
})
// Gives `shell.openPath` its real behaviour back after the tests that spy on it.
afterEach(() => void vi.restoreAllMocks())

async function offer(version: string): Promise<void> {
  // The author has forgotten to raise the version in the manifest.
  const manifest = { name: "manifest.json", content: `{"slug": "report", "version": "1.0.0"}` }
  // The key differs from the slug, so the tests can tell which of the two is used for the
  // settings. The text carries the offered version, since the manifest says 1.0.0 in both rounds.
  const skill = {
    name: "SKILL.md",
    content: `---\nmetadata: {brantlix: {always: true, skillKey: report-key}}\n---\nVersion ${version}`,
  }
  server.offer("report", version, await zip([skill, manifest]))
}

test("a skill can be found, installed, updated and removed", async () => {
  // The second round installs over the first. As the manifest still says 1.0.0 then, an installed
  // version of 2.0.0 shows that the number comes from the marketplace and not from the manifest.
  for (const version of ["1.0.0", "2.0.0"]) {
    await offer(version)
    // The spaces and the limit are deliberately untidy: the request that is expected further down
    // has `query=report` and `pageSize=100`, so the text is trimmed and 500 is cut to 100.
    expect(await fennorySearch({ query: " report ", limit: 500 })).toEqual({
      success: true,
      results: [{ slug: "report", name: "report", version }],
    })
    expect(await fennoryInstall({ slug: "report", version })).toEqual(done)
    expect(home.read(`${skillsDir}/report/SKILL.md`)).toContain(`Version ${version}`)
    const [skill] = await listLocalSkills()
    expect(skill).toMatchObject({
      isCore: false,
      marketplace: { provider: "lumarix", installedVersion: version },
    })
    expect(await fennoryList()).toMatchObject({ results: [{ slug: "report", version }] })
  }
  // The gateway is told the key from SKILL.md, `report-key`, and not the slug `report`.
  expect(rpc).toHaveBeenLastCalledWith("skills.update", { skillKey: "report-key", enabled: true })
  // Polled, because the installation may be reported as done before the request that records it
  // has reached the server.
  await expect.poll(() => server.requests).toContain("POST /tessro/skill/report/install-record?version=2.0.0")
  expect(server.requests).toContain("GET /tessro/skill/catalog?query=report&pageSize=100")
  expect(server.requests).toContain("GET /tessro/skill/report?version=2.0.0")

  const other = { enabled: false }
  // There is one entry under the slug, one under the key and one of another skill. Removing the
  // skill has to delete the first two and leave `other` as it was.
  home.write(config, {
    skills: { entries: { report: { enabled: true }, "report-key": { enabled: true }, other } },
  })
  // The lock file in `.fennory` lists skills as well, and the removed one must disappear from it
  // without affecting its neighbour.
  home.write(".brantlix/.fennory/lock.json", { skills: { report: {}, other: {} } })
  expect(await fennoryUninstall({ slug: "report" })).toEqual(done)
  expect(home.has(`${skillsDir}/report`)).toBe(false)
  expect(home.readJson(config).skills.entries).toEqual({ other })
  expect(home.readJson(".brantlix/.fennory/lock.json")).toEqual({ skills: { other: {} } })
})

test.each([
  ["its folder's name", "weekly"],
  ["its slug", "weekly-report"],
  ["its key", "weekly-key"],
])("a skill can be removed by %s", async (_what, slug) => {
  // Folder, slug and key are all different here (`weekly`, `weekly-report`, `weekly-key`), so each
  // row of the table can succeed through one of them only.
  const text = "---\nname: Weekly\nmetadata: {brantlix: {skillKey: weekly-key}}\n---\n"
  home.write(`${skillsDir}/weekly/SKILL.md`, text)
  home.write(`${skillsDir}/weekly/manifest.json`, { slug: "weekly-report" })
  home.write(`${skillsDir}/other/SKILL.md`, "")
  // The folder of all skills can be a skill itself.
  home.write(`${skillsDir}/SKILL.md`, text)
  // The settings are stored under the key, so they have to be found even if the skill is removed
  // by its folder's name or its slug.
  home.write(config, { skills: { entries: { "weekly-key": { apiKey: "k" } } } })
  expect(await fennoryUninstall({ slug })).toEqual(done)
  expect([home.has(`${skillsDir}/weekly`), home.has(`${skillsDir}/other/SKILL.md`)]).toEqual([false, true])
  // With its last entry gone, the whole `skills` section is dropped instead of staying behind
  // empty.
  expect(home.readJson(config).skills).toBeUndefined()
})

test("of two skills with one slug, only the one in the given folder is removed", async () => {
  for (const folder of ["report", "report-old"]) {
    home.write(`${skillsDir}/${folder}/SKILL.md`, "")
    home.write(`${skillsDir}/${folder}/manifest.json`, { slug: "report" })
  }
  // Both folders share this entry. It has to survive the removal of `report-old`, because `report`
  // still uses it.
  const entries = { report: { apiKey: "k" } }
  home.write(config, { skills: { entries } })
  const old = { slug: "report", baseDir: home.path(skillsDir, "report-old") }
  expect(await fennoryUninstall(old)).toEqual(done)
  // The folder is gone by now. Repeating the request must not fall back to the slug and remove
  // `report` instead, whatever the answer is.
  await fennoryUninstall(old)
  expect([home.has(`${skillsDir}/report`), home.has(`${skillsDir}/report-old`)]).toEqual([true, false])
  expect(home.readJson(config).skills).toEqual({ entries })
})

test("an invalid or unknown slug removes and opens nothing", async () => {
  home.write(`${skillsDir}/other/SKILL.md`, "")
  const openPath = vi.spyOn(shell, "openPath").mockResolvedValue("")
  // Joined to the folder for skills, `..` would lead to its parent and `../skills` back to the
  // folder itself. The last one is the text `a\b`, which is a path of two parts on Windows.
  for (const slug of ["..", "", "../skills", "a\\b"]) {
    expect(await fennoryUninstall({ slug })).toEqual(failed("Skill slug is invalid"))
    expect(await marketplaceActions.fennoryOpenSkillPath({ slug })).toEqual(
      failed("Skill directory not found"),
    )
  }
  // A well-formed slug without a skill gets a message of its own, so the page can tell it from an
  // invalid one.
  expect(await fennoryUninstall({ slug: "gone" })).toEqual(failed("No skill called gone is installed"))
  expect(openPath).not.toHaveBeenCalled()
  expect(home.has(`${skillsDir}/other/SKILL.md`)).toBe(true)
})

test("a skill's folder and its SKILL.md can be opened, also by the name in that file", async () => {
  // The name differs from the folder's, so the first request below finds no folder called `the
  // week` and has to search the listed skills, ignoring case.
  home.write(`${skillsDir}/weekly/SKILL.md`, "---\nname: The Week\n---\n")
  const openPath = vi.spyOn(shell, "openPath").mockResolvedValue("")
  const folder = home.path(skillsDir, "weekly")
  expect(await marketplaceActions.fennoryOpenSkillPath({ slug: "the week" })).toEqual(done)
  // A folder is enough to identify the skill: neither slug nor key is given.
  expect(await marketplaceActions.fennoryOpenSkillReadme({ baseDir: folder })).toEqual(done)
  expect(openPath.mock.calls.flat()).toEqual([folder, home.path(skillsDir, "weekly/SKILL.md")])
  openPath.mockResolvedValue("no program")
  expect(await marketplaceActions.fennoryOpenSkillPath({ slug: "weekly" })).toEqual(failed("no program"))
})

test("invalid fields of a skill in the catalogue are omitted", async () => {
  // The first offer keeps its slug, which also replaces the missing name, and loses the icon and
  // the version, as 2 is a number and not a text. The second has no slug and the third is no
  // object, so both are dropped entirely.
  const offers = [{ slug: "report", name: null, icon: null, version: 2 }, { name: "Nameless" }, null]
  server.reply("/tessro/skill/catalog", { code: 200, data: offers })
  expect(await fennorySearch({})).toEqual({ success: true, results: [{ slug: "report", name: "report" }] })
})

test("an error of the platform is returned with its message", async () => {
  // The first reply brings its own message, which is passed on unchanged. The second has none, so
  // the message is made from the failed step and the code 500.
  server.reply("/tessro/skill/catalog", { code: 401, msg: "Your key has expired" })
  server.reply("/tessro/skill/report", { code: 500 })
  expect(await fennorySearch({})).toEqual(failed("Your key has expired"))
  expect(await fennoryInstall({ slug: "report" })).toEqual(failed("Skill detail request failed (500)"))
  // The request for details succeeds this time, but a slug and an archive's address alone aren't
  // enough to install from.
  server.reply("/tessro/skill/report", { code: 200, data: { slug: "report", archiveUrl: server.url } })
  expect(await fennoryInstall({ slug: "report" })).toEqual(failed("Skill archive metadata is unavailable"))
})

test.each([
  ["without a base URL", { hasPlatformUrl: () => false }, "local-only", "marketplace-disabled"],
  ["without an API key", { hasPlatformApiKey: () => false }, "lumarix", "api-key-required"],
])("the marketplace is unavailable %s", async (_what, lacking, mode, reason) => {
  // Each row overrides one of the two checks and leaves the other true, so the reason can be
  // traced to the one that is lacking.
  setMarketplaceProvider(createLumarixSkillMarketplace({ rpc }, { ...platform, ...lacking }))
  const capability = { mode, canSearch: false, canInstall: false, reason }
  expect(await fennoryCapability()).toEqual({ success: true, capability })
  setMarketplaceProvider(noMarketplace)
  expect(await fennorySearch({})).toEqual(failed("Marketplace search is disabled"))
})
