import { execFileSync } from "node:child_process"
import { hash } from "node:crypto"
import { mkdirSync, readdirSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { startSkillServer } from "../testing/skill-server.ts"
import { refreshPlatformSkillBundle } from "./refresh-bundle.ts"

const home = temporaryHome()
const server = await startSkillServer()
afterAll(() => server.close())

const skillsDir = ".brantlix/skills"
const repository = "someone/lumarix-skill"
const commits = `/repos/${repository}/commits/main`

beforeEach(() => {
  server.requests.length = 0
  vi.stubEnv("TESSRO_SKILL_BUNDLE_API_URL", server.url)
  vi.stubEnv("TESSRO_SKILL_BUNDLE_URL", `${server.url}/`)
  vi.stubEnv("TESSRO_SKILL_BUNDLE_OWNER", "someone")
  home.write("repository/skills/competitor-research/SKILL.md", "new")
  server.reply(commits, { sha: "abc " })
})

/** Packs the repository as the test has written it, and offers it as the bundle. */
function publish(): void {
  const bundle = execFileSync("tar", ["-czC", home.path(), "repository"])
  server.reply(`/${repository}/tar.gz/main`, bundle)
  vi.stubEnv("TESSRO_SKILL_BUNDLE_SHA256", hash("sha256", bundle).toUpperCase())
}

const failed = (reason: string) => ({
  updated: [],
  skipped: [],
  failed: [{ slug: repository, reason: expect.stringContaining(reason) }],
})

test("the bundle replaces the platform's skills, backs up the user's own, and adds no others", async () => {
  home.write("repository/skills/unknown/SKILL.md", "")
  home.write("repository/skills/lumarix-image-studio/SKILL.md", "")
  mkdirSync(home.path("repository/skills/lumarix-community-desk"))
  home.write(`${skillsDir}/competitor-research/SKILL.md`, "my own")
  publish()
  const update = (slug: string, currentVersion: string, newVersion: string) => ({
    slug,
    currentVersion,
    newVersion,
  })
  const first = await refreshPlatformSkillBundle()
  expect(first.updated).toHaveLength(2)
  expect(first).toEqual({
    updated: expect.arrayContaining([
      update("competitor-research", "not-installed", "abc"),
      update("lumarix-image-studio", "not-installed", "abc"),
    ]),
    skipped: [{ slug: "lumarix-community-desk", reason: "no SKILL.md in source directory" }],
    failed: [],
  })
  expect(readdirSync(home.path(skillsDir)).sort()).toEqual(["competitor-research", "lumarix-image-studio"])
  expect(home.read(`${skillsDir}/competitor-research/SKILL.md`)).toBe("new")
  expect(home.read(".brantlix/skill-workshop/previous/competitor-research/SKILL.md")).toBe("my own")
  expect(home.readJson(".brantlix/brantlix.json").skills.entries).toEqual({
    "lumarix-image-studio": { enabled: true },
  })

  server.reply(commits, 403)
  const second = await refreshPlatformSkillBundle()
  expect(second.updated).toContainEqual(update("competitor-research", "abc", "main"))
})

test("a bundle with a wrong checksum, or that can't be downloaded, changes nothing", async () => {
  publish()
  vi.stubEnv("TESSRO_SKILL_BUNDLE_SHA256", "0".repeat(64))
  expect(await refreshPlatformSkillBundle()).toEqual(failed("its SHA-256 differs"))
  publish()
  server.reply(`/${repository}/tar.gz/main`, 404)
  expect(await refreshPlatformSkillBundle()).toEqual(failed("(404)"))
  expect(home.has(skillsDir)).toBe(false)
})

test("a bundle that contains symlinks is rejected, even if following them would never end", async () => {
  for (const name of ["a", "b"]) symlinkSync(".", home.path("repository/skills/competitor-research", name))
  publish()
  expect(await refreshPlatformSkillBundle()).toEqual(failed("contains a symbolic link"))
  expect(home.has(skillsDir)).toBe(false)
  expect(readdirSync(tmpdir()).filter(name => name.startsWith("tessro-skill-update-"))).toEqual([])
})

test.each(["OWNER", "SHA256"])("without the setting %s no request is sent", async name => {
  publish()
  vi.stubEnv(`TESSRO_SKILL_BUNDLE_${name}`, "")
  const { failed } = await refreshPlatformSkillBundle()
  expect(failed).toEqual([
    { slug: expect.stringContaining("lumarix-skill"), reason: "No skill bundle is set up" },
  ])
  expect(server.requests).toEqual([])
})
