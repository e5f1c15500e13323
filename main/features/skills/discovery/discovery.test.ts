import { mkdirSync, symlinkSync } from "node:fs"
import { dirname } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import type { QuickAccessSkill, SkillRecord } from "../../../../common/skill-record.ts"
import { requireResponsiveDrive } from "../../../core/files/network-drives.ts"
import { logger } from "../../../core/logger.ts"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { createSkillsHostService } from "../skills-service.ts"

vi.mock("../../../core/files/network-drives.ts", { spy: true })

const home = temporaryHome()
let running: object[] | Error | undefined
beforeEach(() => {
  running = undefined
})

const service = createSkillsHostService({
  getStatus: () => ({ state: running ? "running" : "stopped" }) as never,
  rpc: async () => {
    if (running instanceof Error) throw running
    return { skills: running }
  },
})

async function findLocal(name: string): Promise<SkillRecord | undefined> {
  const { skills } = await service.local()
  return skills.find(({ baseDir }) => baseDir.endsWith(`/${name}`))
}

const skillFile = (...lines: string[]) => ["---", ...lines, "---", "# Title", "", "- What it does"].join("\n")
const managed = ".brantlix/skills/my-skill"

test.each<[string, Record<string, string | object>, Partial<SkillRecord>]>([
  [
    "a skill without front matter",
    { "SKILL.md": "# Title\r\n\r\n* What it does" },
    {
      id: "my-skill",
      name: "my-skill",
      slug: "my-skill",
      description: "What it does",
      icon: "📦",
      enabled: true,
    },
  ],
  ["a skill with nothing but a heading", { "SKILL.md": "# Title\n" }, { description: "Title" }],
  [
    "a skill with a key of its own and settings",
    {
      "SKILL.md": skillFile("name: A", "metadata:", "  brantlix: { skillKey: other, emoji: 🧾 }"),
      "../../brantlix.json": { skills: { entries: { other: { enabled: false, apiKey: "k" } } } },
    },
    { id: "other", name: "A", icon: "🧾", enabled: false, config: { enabled: false, apiKey: "k" } },
  ],
  [
    "a skill with a colon in its description",
    { "SKILL.md": skillFile("name: 'Report'", "description: Use it when: a week ends", "version: 1.2.0") },
    { name: "Report", description: "Use it when: a week ends", version: "1.2.0" },
  ],
  [
    "a skill whose front matter isn't an object",
    { "SKILL.md": skillFile("- a") },
    { description: "What it does" },
  ],
  [
    "a skill whose file is too large",
    { "SKILL.md": skillFile("name: A", `description: ${"a".repeat(256_000)}`) },
    { name: "my-skill", description: "Description unavailable (SKILL.md exceeds size limit)." },
  ],
  [
    "a downloaded skill that claims to be always enabled",
    { "SKILL.md": skillFile("metadata: { brantlix: { always: true } }") },
    { isCore: false },
  ],
  [
    "a marketplace's skill with an older version in its manifest",
    {
      "SKILL.md": skillFile("version: 0.1.0"),
      ".tessro-origin.json": { provider: "lumarix", slug: "shop-name", version: "2.0.0" },
      "manifest.json": { name: "x", version: "1.0.0", author: "B" },
    },
    {
      slug: "shop-name",
      version: "1.0.0",
      author: "B",
      marketplace: {
        provider: "lumarix",
        slug: "shop-name",
        installedVersion: "2.0.0",
        manifestPath: expect.stringContaining("manifest.json"),
        originPath: expect.stringContaining(".tessro-origin.json"),
      },
    },
  ],
  [
    "a preinstalled skill with a corrupt manifest",
    {
      "SKILL.md": skillFile("name: A"),
      ".tessro-preinstalled.json": { slug: "base", version: "1" },
      "manifest.json": "{",
    },
    { slug: "base", isBundled: true, icon: "🧩", marketplace: undefined },
  ],
])("the list of skills describes %s", async (_what, files, expected) => {
  for (const [name, content] of Object.entries(files)) home.write(`${managed}/${name}`, content)
  expect(await findLocal("my-skill")).toMatchObject(expected)
})

test("skills of all known folders are listed, and of equal names the one that takes precedence", async () => {
  const write = (folder: string) => home.write(`${folder}/SKILL.md`, `from ${folder}`)
  for (const folder of ["one", "node_modules", ".tessro-install-x", "inner/deep"])
    write(`.brantlix/skills/${folder}`)
  write(".brantlix/workspace/skills/One")
  write(".agents/skills/two")
  write("Desktop/three")
  write("elsewhere/outside")
  mkdirSync(home.path(".brantlix/skills/four/SKILL.md"), { recursive: true })
  const link = (target: string, name: string) => {
    mkdirSync(dirname(home.path(name)), { recursive: true })
    symlinkSync(home.path(target), home.path(name))
  }
  link("elsewhere/outside", ".brantlix/skills/outside")
  link("nowhere", ".brantlix/skills/nowhere")
  link(".agents/skills/two", ".agents/skills/again")
  home.write("synchronised/five.md", "")
  link("synchronised/five.md", "Desktop/five/SKILL.md")
  const { skills } = await service.local()
  expect(skills.map(({ id, source }) => `${id} ${source}`)).toEqual([
    "One brantlix-workspace",
    "two agents-skills-personal",
    "skill-creator brantlix-bundled",
    "five external",
    "three external",
  ])
})

test("a skill that can't be read is omitted, and logged once", async () => {
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {})
  for (const name of ["fine", "loop", "stolen"]) home.write(`Desktop/${name}/README.md`, "")
  home.write("Desktop/fine/SKILL.md", "")
  home.write("Desktop/fine/manifest.json", "{")
  symlinkSync("SKILL.md", home.path("Desktop/loop/SKILL.md"))
  home.write(".git-credentials", "https://me:secret@example.org")
  symlinkSync("../../.git-credentials", home.path("Desktop/stolen/SKILL.md"))
  symlinkSync("/dev/zero", home.path("Desktop/fine/.tessro-origin.json"))
  home.write("Desktop/share/SKILL.md", "")
  vi.mocked(requireResponsiveDrive).mockImplementation(async path => {
    if (path.includes("/share/")) throw new Error("it does not answer")
  })
  await service.local()
  const { skills } = await service.local()
  expect(skills.filter(({ source }) => source === "external")).toMatchObject([{ id: "fine" }])
  expect(warn.mock.calls.flat().toSorted()).toEqual([
    expect.stringMatching(/Desktop\/fine\/.tessro-origin.json can't be read: it is no file with metadata/),
    expect.stringMatching(/Desktop\/fine\/manifest.json can't be read: it is damaged/),
    expect.stringMatching(/Desktop\/loop can't be read: ELOOP/),
    expect.stringMatching(/Desktop\/share can't be read: it does not answer/),
    expect.stringMatching(
      /Desktop\/stolen\/SKILL.md can't be read: it is a link to something other than a text/,
    ),
  ])
})

const quick = async (payload = {}): Promise<QuickAccessSkill[]> => (await service.quickAccess(payload)).skills

test.each([
  ["its slug", ["name: Weekly Report", "slug: weekly"], "weekly", ["Weekly Report", "my-skill"]],
  ["its name", ["name: weekly", "slug: Weekly Report"], "weekly", ["Weekly Report", "my-skill"]],
  ["its folder", ["name: Weekly Report"], "my-skill", ["Weekly Report"]],
  ["its folder, if that is its only name", [], "my-skill", undefined],
])("the message field names a skill by %s", async (_what, lines, name, aliases) => {
  home.write(`${managed}/SKILL.md`, skillFile(...lines))
  const skill = (await quick()).find(({ baseDir }) => baseDir === home.path(managed))
  expect(skill).toMatchObject({ name, description: "What it does", sourceLabel: "Brantlix" })
  expect(skill?.aliases).toEqual(aliases)
})

test("whitespace in a skill's name becomes hyphens", async () => {
  home.write("Desktop/Weekly Report/SKILL.md", skillFile("name: Weekly  Report"))
  expect((await quick()).at(-1)).toMatchObject({
    name: "Weekly-Report",
    aliases: ["Weekly  Report", "Weekly Report"],
  })
})

test("the message field offers enabled skills, each name once", async () => {
  home.write("project/skills/Same/SKILL.md", skillFile())
  home.write("Desktop/same/SKILL.md", skillFile())
  home.write("Desktop/keyed/SKILL.md", skillFile("metadata: { brantlix: { skillKey: other-key } }"))
  home.write("agent/skills/mine/SKILL.md", skillFile())
  const names = async () =>
    (await quick({ workspace: "~/project", agentDir: "~/agent" })).map(
      ({ name, source }) => `${name} ${source}`,
    )
  const [workspace, agent] = ["Same workspace", "mine agents"]
  const [creator, keyed] = ["skill-creator legacy", "keyed external"]
  expect(await names()).toEqual([workspace, agent, creator, keyed])

  home.write(".brantlix/brantlix.json", { skills: { entries: { "other-key": { enabled: false } } } })
  expect(await names()).toEqual([workspace, agent, creator])
  running = [
    { skillKey: "MINE", disabled: true },
    { baseDir: home.path("project/skills/Same"), disabled: true },
  ]
  expect(await names()).toEqual([creator])
  running = new Error("RPC timeout")
  expect(await names()).toEqual([workspace, agent, creator])
})

test("the platform's key is masked in a skill's settings", async () => {
  vi.doMock("../../../lumarix/key-store.ts", () => ({ getPlatformApiKey: () => "lmx-0123456789abcdef" }))
  vi.resetModules()
  const { createSkillsHostService } = await import("../skills-service.ts")
  const entry = { apiKey: "lmx-0123456789abcdef", env: { A: "lmx-0123456789abcdef", B: "b" } }
  home.write(".brantlix/brantlix.json", { skills: { entries: { mine: entry } } })
  const host = createSkillsHostService({} as never)
  expect(await host.getConfig({ skillKey: "mine" })).toEqual({
    apiKey: "lmx-************cdef",
    env: { A: "lmx-************cdef", B: "b" },
  })
})
