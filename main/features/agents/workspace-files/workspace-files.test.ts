import { spawnSync } from "node:child_process"
import { readFileSync, symlinkSync } from "node:fs"
import { expect, test, vi } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { isOnlyContextBlock, mergeContextBlock } from "./context-block.ts"
import { stripFirstRunSection } from "./first-run-section.ts"
import { seedAllWorkspaceIdentities } from "./identity.ts"
import { ensureAppContextMerged } from "./merge-context.ts"
import { repairAppOnlyBootstrapFiles } from "./repair.ts"

/** What happens during each pause of the merge, in order. */
const waits: (() => void)[] = vi.hoisted(() => [])
vi.mock("node:timers/promises", () => ({ setTimeout: async () => waits.shift()?.() }))

const begin = "<!-- tessro:begin -->"
const end = "<!-- tessro:end -->"
const block = `${begin}\nnew $&\n${end}`

const { path: at, has, read, write } = temporaryHome()

test.each([
  ["Mine\n\n\n", `Mine\n\n${block}\n`],
  [`Mine\n${begin}\nold\n${end}\nMore`, `Mine\n${block}\nMore`],
  [`${end}\nMine\n${begin}\nMore`, `${end}\nMine\n${begin}\nMore\n\n${block}\n`],
])("the application's block is merged into %j", (text, merged) => {
  expect(mergeContextBlock(text, "new $&\n")).toBe(merged)
  expect(mergeContextBlock(merged, "new $&")).toBe(merged)
})

test.each([
  [` \n${block}\n\n`, true],
  [`Mine ${block}`, false],
  [`${end}${begin}`, false],
  ["", false],
])("whether %j contains nothing but the application's block: %s", (text, isOnly) =>
  expect(isOnlyContextBlock(text)).toBe(isOnly),
)

test.each([
  ["# A\n\n## First Run\n\nOne\ntwo\n\nNext paragraph\n", "# A\n\nNext paragraph\n"],
  ["# A\n\n## First Run\n### Kept\nText", "# A\n\n### Kept\nText"],
  ["# A\n\n## First Run\nOne", "# A\n\n"],
  ["# A\n\n\n\nText", "# A\n\n\n\nText"],
  ["## First Run\nOne\n\nTwo\n## First Run\n## First Run\n\nThree\n\nFour", "Two\nFour"],
])("the section for the first run is removed from %j", (text, rest) =>
  expect(stripFirstRunSection(text)).toBe(rest),
)

const stock =
  "# IDENTITY.md - Who Am I?\r\n\r\n- **Name:**\r\n  _(pick something you like)_\r\n- **Emoji:**\r\n"

test("a new workspace gets the application's identity, and loses the gateway's questions", async () => {
  write(".brantlix/workspace/IDENTITY.md", stock)
  write(".brantlix/workspace/BOOTSTRAP.md", "Who are you?")
  write(".brantlix/workspace/AGENTS.md", `${block}\n`)
  await seedAllWorkspaceIdentities()
  await repairAppOnlyBootstrapFiles()
  expect(read(".brantlix/workspace/IDENTITY.md")).toContain("- **Kind:** desktop AI assistant")
  expect(has(".brantlix/workspace/BOOTSTRAP.md")).toBe(false)
  expect(has(".brantlix/workspace/AGENTS.md")).toBe(false)

  write(".brantlix/workspace/IDENTITY.md", "I am Max")
  await seedAllWorkspaceIdentities()
  expect(read(".brantlix/workspace/IDENTITY.md")).toBe("I am Max")
})

test("a user's project gets only one marked block, in AGENTS.md", async () => {
  const files = {
    "AGENTS.md": "# Site\n\n## First Run\n\nnpm install\n\n\n\nThen look around.\n",
    "BOOTSTRAP.md": "How the site starts",
    "IDENTITY.md": stock,
    "notes.md": `${block}\n`,
  }
  for (const [name, text] of Object.entries(files)) write(`site/${name}`, text)
  write(".brantlix/brantlix.json", { agents: { list: [{ id: "a", workspace: at("site") }] } })
  for (let start = 0; start < 2; start++) {
    await seedAllWorkspaceIdentities()
    await repairAppOnlyBootstrapFiles()
    await ensureAppContextMerged()
  }
  const { "AGENTS.md": rules, ...others } = files
  for (const [name, text] of Object.entries(others)) expect(read(`site/${name}`)).toBe(text)
  const merged = read("site/AGENTS.md")
  expect(merged.startsWith(rules)).toBe(true)
  expect(merged.slice(rules.length).match(/tessro:/g)).toHaveLength(2)
})

test("an invalid workspace folder doesn't keep other agents from getting their files", async () => {
  write("file", "")
  const list = [{ id: "a", default: true, workspace: at("file") }, { id: "main" }, { id: "b" }]
  write(".brantlix/brantlix.json", { agents: { list } })
  for (const folder of ["workspace", "workspace-b"]) write(`.brantlix/${folder}/AGENTS.md`, "Rules")
  await seedAllWorkspaceIdentities()
  await repairAppOnlyBootstrapFiles()
  await ensureAppContextMerged()
  for (const folder of ["workspace", "workspace-b"]) {
    expect(read(`.brantlix/${folder}/IDENTITY.md`)).toContain("Tessro")
    expect(read(`.brantlix/${folder}/AGENTS.md`)).toContain(begin)
  }
})

test("a file that isn't UTF-8 stays unchanged", async () => {
  const text = Buffer.from("F\xfcr alle", "latin1")
  write(".brantlix/workspace/AGENTS.md", text)
  await ensureAppContextMerged()
  expect(readFileSync(at(".brantlix/workspace/AGENTS.md"))).toEqual(text)
})

test("a link to something other than a text stays unchanged, and reading a pipe blocks nothing", async () => {
  write(".bashrc", "alias ll='ls -l'")
  write(".brantlix/workspace/SOUL.md", "Calm")
  symlinkSync(at(".bashrc"), at(".brantlix/workspace/AGENTS.md"))
  write(".brantlix/chat.jsonl", '{"_meta":{"tarvo":{}}}')
  symlinkSync("../chat.jsonl", at(".brantlix/workspace/IDENTITY.md"))
  write(".brantlix/workspace-b/notes.txt", "")
  write(".brantlix/brantlix.json", { agents: { list: [{ id: "main" }, { id: "b" }] } })
  for (const name of ["AGENTS.md", "IDENTITY.md"]) spawnSync("mkfifo", [at(".brantlix/workspace-b", name)])
  await seedAllWorkspaceIdentities()
  await repairAppOnlyBootstrapFiles()
  await ensureAppContextMerged()
  expect(read(".bashrc")).toBe("alias ll='ls -l'")
  expect(read(".brantlix/chat.jsonl")).toContain("_meta")
})

test("a link to a text with another name neither replaces nor shortens that text", async () => {
  write("thesis.md", "About Tarvo")
  write("project/README.md", "# Project\n\n## First Run\nInstall it")
  write(".brantlix/workspace/SOUL.md", "")
  symlinkSync(at("thesis.md"), at(".brantlix/workspace/IDENTITY.md"))
  symlinkSync(at("project/README.md"), at(".brantlix/workspace/AGENTS.md"))
  await seedAllWorkspaceIdentities()
  await ensureAppContextMerged()
  expect(read("thesis.md")).toBe("About Tarvo")
  expect(read("project/README.md")).toContain("Install it")
})

test("thousands of sections for the first run don't exhaust the memory", () => {
  const text = "## First Run\n".repeat(3000) + "a\n".repeat(300_000)
  expect(stripFirstRunSection(`${text}\nb`)).toBe("b")
})

test("merging waits for the gateway's files, and a call for all workspaces gets a run of its own", async () => {
  write(".brantlix/workspace-a/.keep", "")
  const list = [
    { id: "main", workspace: "~/.brantlix/workspace" },
    { id: "a", workspace: "~/.brantlix/workspace-a" },
  ]
  write(".brantlix/brantlix.json", { agents: { list } })
  const nothing = () => {}
  const writeRules = (folder: string) => () => write(`.brantlix/${folder}/AGENTS.md`, "Rules")
  waits.push(nothing, writeRules("workspace"), nothing, writeRules("workspace-a"), nothing)
  const atStart = ensureAppContextMerged()
  await ensureAppContextMerged({ waitForAllConfiguredWorkspaces: true })
  await atStart
  expect(read(".brantlix/workspace/AGENTS.md")).toContain(begin)
  expect(read(".brantlix/workspace-a/AGENTS.md")).toContain(begin)
  expect(waits).toEqual([nothing])
})
