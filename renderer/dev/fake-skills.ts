import type { InstalledSkill, MarketplaceSkill } from "../../common/host/skills.ts"
import type { HostService } from "../../common/host-api.ts"
import type { SkillRecord, SkillSource } from "../../common/skill-record.ts"
import { fakeFiles } from "./fake-files.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates skills from all sources. With "?skills=2" in the page's URL, there are only the first two, as after a first
 * start, and no marketplace. With "?skills=300", there are many. A skill with "bad" in its slug can't be changed or
 * installed.
 */
const folders: { [S in SkillSource]?: string } = {
  "brantlix-bundled": "/opt/Tessro/resources/gateway/skills",
  "brantlix-managed": "/home/you/.brantlix/skills",
  "brantlix-workspace": "/home/you/.brantlix/workspace/skills",
  "agents-skills-personal": "/home/you/.agents/skills",
}

function skill(
  id: string,
  source: SkillSource,
  description: string,
  fields?: Partial<SkillRecord>,
): SkillRecord {
  const baseDir = `${folders[source]}/${id}`
  const isBundled = source === "brantlix-bundled"
  return {
    id,
    slug: id,
    name: id,
    description,
    enabled: true,
    icon: isBundled ? "🧩" : "📦",
    config: {},
    isCore: false,
    isBundled,
    source,
    baseDir,
    filePath: `${baseDir}/SKILL.md`,
    ...fields,
  }
}

const installed = (version: string, fields?: Partial<SkillRecord>): Partial<SkillRecord> => ({
  version,
  marketplace: {
    provider: "lumarix",
    slug: "",
    installedVersion: version,
    originPath: ".tessro-origin.json",
  },
  ...fields,
})

let skills: SkillRecord[] = [
  skill(
    "skill-creator",
    "brantlix-bundled",
    "Write a new skill, or improve an existing one. Use it when the user wants the agent to learn a way of working that it can repeat later.",
    { isCore: true },
  ),
  skill("knowledge-base", "brantlix-managed", "Find answers in the user's notes, and keep new ones there.", {
    isBundled: true,
    icon: "🧩",
    version: "1.0.0",
  }),
  skill(
    "frontend-review",
    "agents-skills-personal",
    "Check pages for layout, contrast and keyboard use before they go live.",
    { version: "0.3.0" },
  ),
  skill(
    "invoice-check",
    "brantlix-managed",
    "Compare supplier invoices with orders and delivery notes, and list what differs.",
    installed("1.4.2", { author: "Northwind", icon: "🧾" }),
  ),
  skill(
    "meeting-notes",
    "brantlix-managed",
    "Turn a recording's transcript into decisions, open points and who does what until when.",
    installed("2.1.0"),
  ),
  skill(
    "weekly-report",
    "brantlix-managed",
    "Collect the week's finished work from chats and files for the team's Monday mail.",
  ),
  skill("site-texts", "brantlix-workspace", "The words and the tone of the site's pages."),
  skill(
    "customer-letters",
    "brantlix-managed",
    "Answer customers in the company's tone, with the right terms of delivery and return.",
    installed("1.1.0", { enabled: false }),
  ),
  skill("bad-settings", "brantlix-managed", "A skill whose switch can't be turned.", { enabled: false }),
]

const count = Number(urlOptions.get("skills") ?? skills.length)
const hasMarketplace = count !== 2
skills = [
  ...skills,
  ...Array.from({ length: Math.max(0, count - skills.length) }, (_, index) =>
    skill(`sample-${index + 1}`, "brantlix-managed", `Sample number ${index + 1}, to fill the list.`),
  ),
].slice(0, count)

const offered: MarketplaceSkill[] = [
  {
    slug: "invoice-check",
    name: "Invoice check",
    description: "Compare supplier invoices with orders and delivery notes, and list what differs.",
    version: "1.5.0",
    author: "Northwind",
    icon: "🧾",
    category: "Office",
  },
  {
    slug: "meeting-notes",
    name: "Meeting notes",
    description: "Decisions and open points.",
    version: "2.1.0",
  },
  {
    slug: "travel-plans",
    name: "Travel plans",
    description: "Trains, hotels and appointments on one page.",
    version: "0.9.0",
    category: "Everyday",
    minTessroVersion: "0.2.0",
  },
  { slug: "bad-archive", name: "Damaged archive", description: "Can't be installed.", version: "1.0.0" },
]

const wait = (ms: number) => new Promise(finished => setTimeout(finished, ms))
const failure = (error: string) => ({ success: false as const, error })

export const fakeSkills: Partial<HostService<"skills">> = {
  local: () => ({ success: true, skills }),
  status: () => ({
    skills: skills.map(({ id, enabled }) => ({ skillKey: id, disabled: !enabled })),
  }),
  async updateConfigs({ updates }) {
    await wait(200)
    if (updates.some(({ skillKey }) => skillKey.includes("bad"))) {
      return failure("/home/you/.brantlix/brantlix.json is damaged and was left as it is.")
    }
    skills = skills.map(skill => {
      const update = updates.find(({ skillKey }) => skillKey === skill.id)
      return update ? { ...skill, enabled: update.enabled ?? skill.enabled } : skill
    })
    return { success: true }
  },
  quickAccess: () => ({
    success: true,
    skills: skills
      .filter(({ enabled }) => enabled)
      .map(({ slug, description, source, filePath, baseDir }) => ({
        name: slug,
        description,
        ...(source === "brantlix-workspace"
          ? { source: "workspace", sourceLabel: "Workspace" }
          : source === "agents-skills-personal"
            ? { source: "agents", sourceLabel: ".agents" }
            : { source: "brantlix", sourceLabel: "Brantlix" }),
        manifestPath: filePath,
        baseDir,
      })),
  }),
  fennoryCapability: () => ({
    success: true,
    capability: hasMarketplace
      ? { mode: "lumarix", canSearch: true, canInstall: true }
      : { mode: "local-only", canSearch: false, canInstall: false, reason: "marketplace-disabled" },
  }),
  fennoryList: () => ({
    success: true,
    results: skills
      .filter(({ source }) => source === "brantlix-managed")
      .map(
        ({ slug, version = "unknown", baseDir }): InstalledSkill => ({
          slug,
          version,
          source: "brantlix-managed",
          baseDir,
        }),
      ),
  }),
  async fennorySearch({ query = "" }) {
    await wait(400)
    const words = query.toLowerCase()
    return { success: true, results: offered.filter(({ name }) => name.toLowerCase().includes(words)) }
  },
  async fennoryInstall({ slug }) {
    await wait(800)
    if (slug.includes("bad")) return failure("Skill archive checksum mismatch")
    const { name, description = "", version = "" } = offered.find(offer => offer.slug === slug)!
    skills = [
      ...skills.filter(({ id }) => id !== slug),
      skill(slug, "brantlix-managed", description, installed(version, { name })),
    ]
    return { success: true }
  },
  async fennoryUninstall({ slug }) {
    await wait(400)
    skills = skills.filter(skill => skill.slug !== slug)
    return { success: true }
  },
  fennoryOpenSkillReadme: () => ({ success: true }),
  fennoryOpenSkillPath: () => ({ success: true }),
  applyPreinstalledUpdatesFromGitHub: () => ({
    updated: [],
    skipped: [],
    failed: [{ slug: "lumarix-skill", reason: "No skill bundle is set up" }],
  }),
}

const filesOfSkill = ["SKILL.md", "README.md", "references/tone.md", "scripts/collect.py", "hooks/pre.sh"]

/** The folders of all skills contain the same files. */
export const fakeSkillFiles: Partial<HostService<"files">> = {
  listDir({ path }) {
    const { baseDir } = skills.find(skill => path.startsWith(skill.baseDir)) ?? { baseDir: path }
    const inside = path.slice(baseDir.length + 1)
    const start = inside && `${inside}/`
    const names = filesOfSkill
      .filter(file => file.startsWith(start))
      .map(file => file.slice(start.length).split("/"))
    return {
      ok: true,
      entries: names.map(([name, below]) => ({
        name: name!,
        path: `${path}/${name}`,
        isDir: below !== undefined,
        size: 1840,
      })),
    }
  },
  readText(payload) {
    const skill = skills.find(({ filePath }) => filePath === payload.path)
    if (!skill) return fakeFiles.readText!(payload)
    const content = `---\nname: ${skill.name}\ndescription: ${skill.description}\n---\n\n# ${skill.name}\n\n${skill.description}\n`
    return { ok: true, content, mimeType: "text/markdown", size: content.length, readOnly: false }
  },
}
