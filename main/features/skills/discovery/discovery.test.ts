import { mkdirSync, symlinkSync } from "node:fs"
import { dirname } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import type { QuickAccessSkill, SkillRecord } from "../../../../common/skill-record.ts"
import { logger } from "../../../core/logger.ts"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { createSkillsHostService } from "../host.ts"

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
    "a bare file",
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
  ["headings alone", { "SKILL.md": "# Title\n" }, { description: "Title" }],
  [
    "its own key, under which its settings stand",
    {
      "SKILL.md": skillFile("name: A", "metadata:", "  brantlix: { skillKey: other, emoji: 🧾 }"),
      "../../brantlix.json": { skills: { entries: { other: { enabled: false, apiKey: "k" } } } },
    },
    { id: "other", name: "A", icon: "🧾", enabled: false, config: { enabled: false, apiKey: "k" } },
  ],
  [
    "a colon in the description",
    { "SKILL.md": skillFile("name: 'Report'", "description: Use it when: a week ends", "version: 1.2.0") },
    { name: "Report", description: "Use it when: a week ends", version: "1.2.0" },
  ],
  ["a front matter that is no object", { "SKILL.md": skillFile("- a") }, { description: "What it does" }],
  [
    "a file that is too long",
    { "SKILL.md": skillFile("name: A", `description: ${"a".repeat(256_000)}`) },
    { name: "my-skill", description: "Description unavailable (SKILL.md exceeds size limit)." },
  ],
  [
    "a downloaded skill that says it can't be switched off",
    { "SKILL.md": skillFile("metadata: { brantlix: { always: true } }") },
    { isCore: false },
  ],
  [
    "a marketplace's skill, whose manifest tells an older version",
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
    "a preinstalled skill with a damaged manifest",
    {
      "SKILL.md": skillFile("name: A"),
      ".tessro-preinstalled.json": { slug: "base", version: "1" },
      "manifest.json": "{",
    },
    { slug: "base", isBundled: true, icon: "🧩", marketplace: undefined },
  ],
])("reads %s", async (_what, files, expected) => {
  for (const [name, content] of Object.entries(files)) home.write(`${managed}/${name}`, content)
  expect(await findLocal("my-skill")).toMatchObject(expected)
})

test("lists what lies in the places for skills, the nearest of each name", async () => {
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
  const { skills } = await service.local()
  expect(skills.map(({ id, source }) => `${id} ${source}`)).toEqual([
    "One brantlix-workspace",
    "two agents-skills-personal",
    "skill-creator brantlix-bundled",
    "three external",
  ])
})

test("what can't be read is left out, and told once", async () => {
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {})
  for (const name of ["fine", "loop", "broken"]) home.write(`Desktop/${name}/README.md`, "")
  home.write("Desktop/fine/SKILL.md", "")
  home.write("Desktop/fine/manifest.json", "{")
  symlinkSync("SKILL.md", home.path("Desktop/loop/SKILL.md"))
  symlinkSync("/proc/self/mem", home.path("Desktop/broken/SKILL.md"))
  await service.local()
  const { skills } = await service.local()
  expect(skills.filter(({ source }) => source === "external")).toMatchObject([{ id: "fine" }])
  expect(warn.mock.calls.flat().toSorted()).toEqual([
    expect.stringMatching(/Desktop\/broken\/SKILL.md can't be read: EIO/),
    expect.stringMatching(/Desktop\/fine\/manifest.json can't be read: it is damaged/),
    expect.stringMatching(/Desktop\/loop can't be read: ELOOP/),
  ])
})

const quick = async (payload = {}): Promise<QuickAccessSkill[]> => (await service.quickAccess(payload)).skills

test.each([
  ["its slug", ["name: Weekly Report", "slug: weekly"], "weekly", ["Weekly Report", "my-skill"]],
  ["its name", ["name: weekly", "slug: Weekly Report"], "weekly", ["Weekly Report", "my-skill"]],
  ["its folder", ["name: Weekly Report"], "my-skill", ["Weekly Report"]],
  ["its folder alone", [], "my-skill", undefined],
])("a skill is typed by %s", async (_what, lines, name, aliases) => {
  home.write(`${managed}/SKILL.md`, skillFile(...lines))
  const skill = (await quick()).find(({ baseDir }) => baseDir === home.path(managed))
  expect(skill).toMatchObject({ name, description: "What it does", sourceLabel: "Brantlix" })
  expect(skill?.aliases).toEqual(aliases)
})

test("blanks in all names become hyphens", async () => {
  home.write("Desktop/Weekly Report/SKILL.md", skillFile("name: Weekly  Report"))
  expect((await quick()).at(-1)).toMatchObject({
    name: "Weekly-Report",
    aliases: ["Weekly  Report", "Weekly Report"],
  })
})

test("the message field offers what is on, of each name the nearest", async () => {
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

test("no answer holds the platform's key", async () => {
  vi.doMock("../../../lumarix/key-store.ts", () => ({ getPlatformApiKey: () => "lmx-0123456789abcdef" }))
  vi.resetModules()
  const { createSkillsHostService } = await import("../host.ts")
  const entry = { apiKey: "lmx-0123456789abcdef", env: { A: "lmx-0123456789abcdef", B: "b" } }
  home.write(".brantlix/brantlix.json", { skills: { entries: { mine: entry } } })
  const host = createSkillsHostService({} as never)
  expect(await host.getConfig({ skillKey: "mine" })).toEqual({
    apiKey: "lmx-************cdef",
    env: { A: "lmx-************cdef", B: "b" },
  })
})
