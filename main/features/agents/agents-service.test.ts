import { spawnSync } from "node:child_process"
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { createAgentsHostService } from "./agents-service.ts"

const gateway = {
  getStatus: () => ({ state: "running" }) as never,
  isConnected: () => true,
  debouncedReload: vi.fn(),
  debouncedRestart: vi.fn(),
  restart: vi.fn(async () => {}),
  rpc: vi.fn(async (): Promise<unknown> => ({ sessions: [] })),
}
const host = createAgentsHostService(gateway)

const home = temporaryHome()
const at = (path: string) => home.path(".brantlix", path)
const write = (path: string, content: string | object) => home.write(`.brantlix/${path}`, content)
const config = () => home.readJson(".brantlix/brantlix.json")

beforeEach(() => void vi.clearAllMocks())

test("a new agent gets the main one's models and, on request, its workspace files", async () => {
  write("workspace/MEMORY.md", "The key lies under the mat")
  // People and programs that manage dotfiles make such links.
  write("dotfiles/about-me.md", "Anna")
  symlinkSync("../dotfiles/about-me.md", at("workspace/USER.md"))
  write("dotfiles/identity.md##default", "I am Max")
  symlinkSync("../dotfiles/identity.md##default", at("workspace/IDENTITY.md"))
  // Copied, it would pass for a text, and the model's provider would get it.
  write("private-key", "secret")
  symlinkSync("../private-key", at("workspace/SOUL.md"))
  // Guests are told the instructions, but not the agent's notes.
  symlinkSync("MEMORY.md", at("workspace/AGENTS.md"))
  // Copying a pipe would never end.
  spawnSync("mkfifo", [at("workspace/TOOLS.md")])
  write("agents/main/agent/models.json", {})
  const { agents } = await host.create({ name: " Research ", inheritWorkspace: true })
  expect(agents).toMatchObject([
    { id: "main", isDefault: true },
    { id: "research", name: "Research" },
  ])
  expect(config().agents.list[1]).toEqual({
    id: "research",
    name: "Research",
    workspace: "~/.brantlix/workspace-research",
    agentDir: "~/.brantlix/agents/research/agent",
  })
  expect(readFileSync(at("workspace-research/USER.md"), "utf8")).toBe("Anna")
  expect(readFileSync(at("workspace-research/IDENTITY.md"), "utf8")).toBe("I am Max")
  for (const name of ["SOUL.md", "AGENTS.md"])
    expect(existsSync(at(`workspace-research/${name}`))).toBe(false)
  expect(existsSync(at("agents/research/agent/models.json"))).toBe(true)
  expect(gateway.debouncedReload).toHaveBeenCalledOnce()

  await host.create({ name: "Second" })
  expect(readdirSync(at("workspace-second"))).toEqual(["IDENTITY.md"])
})

test("a new agent gets instructions from dotfiles, also if AGENTS.md leads to CLAUDE.md, or with a hash", async () => {
  write("dotfiles/CLAUDE.md", "Be brief")
  symlinkSync("CLAUDE.md", at("dotfiles/AGENTS.md"))
  write("dotfiles/1a2b-hm_SOUL.md", "Be kind")
  mkdirSync(at("workspace"))
  symlinkSync("../dotfiles/AGENTS.md", at("workspace/AGENTS.md"))
  symlinkSync("../dotfiles/1a2b-hm_SOUL.md", at("workspace/SOUL.md"))
  await host.create({ name: "Research", inheritWorkspace: true })
  expect(readFileSync(at("workspace-research/AGENTS.md"), "utf8")).toBe("Be brief")
  expect(readFileSync(at("workspace-research/SOUL.md"), "utf8")).toBe("Be kind")
})

// Guests are told what the copy says.
test.each([
  ["the agent's notes", "memory/a.md", { "memory/IDENTITY.md": "a.md", "IDENTITY.md": "memory/IDENTITY.md" }],
  ["notes elsewhere", "b/a.md", { memory: "b", "b/IDENTITY.md": "a.md", "IDENTITY.md": "b/a.md" }],
  ["notes in dotfiles", "b/USER.md", { "b/IDENTITY.md": "USER.md", "IDENTITY.md": "b/IDENTITY.md" }],
  ["a text about the user", "a.md", { "USER.md": "a.md", "IDENTITY.md": "a.md" }],
])("a new agent gets no instructions that are a link to %s", async (_, file, links) => {
  write(`workspace/${file}`, "The key lies under the mat")
  for (const [path, target] of Object.entries(links)) symlinkSync(target, at(`workspace/${path}`))
  await host.create({ name: "Research", inheritWorkspace: true })
  expect(readFileSync(at("workspace-research/IDENTITY.md"), "utf8")).not.toContain("key")
})

test.each([
  ["Main", "agent"],
  ["2024", "agent"],
  ["研究", "agent"],
  ["  Été à_Paris -- (2) ", "ete-a-paris-2"],
  ["Known", "known-2"],
  ["Left chats", "left-chats-2"],
  ["Left memory", "left-memory-2"],
  ["a".repeat(300), "a".repeat(200)],
])("an agent called %j gets the id %s", async (name, id) => {
  write("brantlix.json", { agents: { list: [{ id: "main" }, { id: "Known" }] } })
  mkdirSync(at("agents/left-chats"), { recursive: true })
  mkdirSync(at("workspace-left-memory"))
  expect((await host.create({ name })).agents.at(-1)?.id).toBe(id)
})

test("agents are stored in the gateway's state folder, wherever that is", async () => {
  const state = home.path("state")
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  const { agents } = await host.create({ name: "Research" })
  expect(agents.map(({ agentDir }) => agentDir)).toEqual([
    join(state, "agents/main/agent"),
    join(state, "agents/research/agent"),
  ])
  expect(existsSync(join(state, "agents/research/sessions"))).toBe(true)
})

test("with a corrupt configuration, creating or deleting an agent fails and changes nothing", async () => {
  write("brantlix.json", "{")
  await expect(host.create({ name: "Research" })).rejects.toThrow(at("brantlix.json"))
  await expect(host.delete({ id: "research" })).rejects.toThrow(at("brantlix.json"))
  expect(readdirSync(at("."))).toEqual(["brantlix.json"])
})

test("an agent's own model gets the default fallbacks, and removing it restores the default model", async () => {
  const fallbacks = ["openai/gpt-4o", " anthropic/claude ", "anthropic/claude", "nonsense", 7]
  write("brantlix.json", { agents: { defaults: { model: { primary: "google/gemini", fallbacks } } } })
  const { agents } = await host.updateModel({ id: "main", modelRef: "openai/gpt-4o" })
  expect(agents).toMatchObject([{ modelDisplay: "gpt-4o", inheritedModel: false }])
  expect(config().agents.list[0].model).toEqual({ primary: "openai/gpt-4o", fallbacks: ["anthropic/claude"] })
  await expect(host.updateModel({ id: "main", modelRef: "gpt-4o" })).rejects.toThrow("provider/model")
  await expect(host.updateModel({ id: "nobody", modelRef: null })).rejects.toThrow('Agent "nobody" not found')
  expect(await host.updateModel({ id: "main", modelRef: null })).toMatchObject({
    agents: [{ modelRef: "google/gemini", inheritedModel: true }],
  })
  expect(gateway.debouncedReload).not.toHaveBeenCalled()
})

test.each([
  { entry: { id: "research" }, gone: ["agents/research", "workspace-research"] },
  { entry: { id: ".." }, gone: [] },
  { entry: { id: "a/b", workspace: "~/.brantlix/workspace-a/b" }, gone: [] },
  { entry: { id: "research", workspace: "~/.brantlix/shared" }, gone: ["agents/research"] },
  {
    entry: { id: "research" },
    other: { workspace: "~/.brantlix/workspace-research/" },
    gone: ["agents/research"],
  },
  {
    entry: { id: "research" },
    defaults: { workspace: "~/.brantlix/workspace-research" },
    gone: ["agents/research"],
  },
  {
    entry: { id: "research" },
    other: { agentDir: "~/.brantlix/agents/research/agent" },
    gone: ["workspace-research"],
  },
])("deleting $entry removes only $gone", async ({ entry, other = {}, defaults = {}, gone }) => {
  const folders = [
    "agents/research",
    "agents/a/b",
    "agents/writer",
    "workspace-research",
    "workspace-a/b",
    "shared",
  ]
  for (const folder of folders) write(`${folder}/file`, "")
  const list = [{ ...entry, default: true }, "not an agent", { id: "writer", ...other }]
  const binding = { agentId: entry.id, match: { channel: "telegram" } }
  write("brantlix.json", { agents: { defaults, list }, bindings: [binding] })
  const { agents } = await host.delete({ id: entry.id })
  expect(agents).toMatchObject([{ id: "writer", isDefault: true }])
  expect(config()).toMatchObject({ agents: { list: ["not an agent", { id: "writer" }] }, bindings: [] })
  expect(folders.filter(folder => !existsSync(at(folder)))).toEqual(gone)
  expect(gateway.restart).toHaveBeenCalledWith("agent_delete")
})

test("deleting an agent keeps its folder if the user's notes are a link to one in it", async () => {
  write("workspace-research/notes/a.md", "my own")
  symlinkSync("workspace-research/notes", at("knowledge"))
  write("brantlix.json", { agents: { list: [{ id: "main" }, { id: "research" }] } })
  await host.delete({ id: "research" })
  expect(readFileSync(at("knowledge/a.md"), "utf8")).toBe("my own")
})

test("deleting an agent stops its runs before removing its folders", async () => {
  write("brantlix.json", { agents: { list: [{ id: "main" }, { id: "Research" }] } })
  mkdirSync(at("agents/research"), { recursive: true })
  const running = new Set(["agent:main:main", "agent:research:cron:1", "agent:research:main"])
  gateway.rpc.mockImplementation(async (...[method, params]: unknown[]) => {
    expect(existsSync(at("agents/research"))).toBe(true)
    if (method === "chat.abort") running.delete((params as { sessionKey: string }).sessionKey)
    return {
      sessions: [...running, "agent:research:old"].map(key => ({ key, hasActiveRun: running.has(key) })),
    }
  })
  await host.delete({ id: "research" })
  expect([...running]).toEqual(["agent:main:main"])
  expect(existsSync(at("agents/research"))).toBe(false)
  await expect(host.delete({ id: "main" })).rejects.toThrow("The main agent cannot be deleted")
})

test("deleting an agent removes its own channel accounts, and keeps those of others", async () => {
  const accounts = { default: { botToken: "1:a" }, research: { botToken: "2:b" }, own: { botToken: "3:c" } }
  const bind = (agentId: string, accountId: string) => ({
    agentId,
    match: { channel: "telegram", accountId },
  })
  const before = {
    agents: { list: [{ id: "main" }, { id: "research" }, { id: "other" }] },
    channels: { telegram: { accounts }, discord: { accounts: { research: { token: "d" } } } },
    bindings: [bind("research", "research"), bind("research", "own"), bind("main", "default")],
  }
  write("brantlix.json", before)
  const { agents, channelAccountOwners } = await host.delete({ id: "research" })
  expect(agents).toHaveLength(2)
  expect(channelAccountOwners).toEqual({ "telegram:default": "main" })
  expect(Object.keys(config().channels.telegram.accounts)).toEqual(["default", "own"])
  expect(config().channels.discord).toEqual(before.channels.discord)

  await host.removeChannel({ id: "other", channelType: "telegram" })
  expect(Object.keys(config().channels.telegram.accounts)).toEqual(["default", "own"])
  const { configuredChannelTypes } = await host.removeChannel({ id: "main", channelType: "telegram" })
  expect(Object.keys(config().channels.telegram.accounts)).toEqual(["own"])
  expect(configuredChannelTypes).toEqual(["telegram", "discord"])
  expect(config().bindings).toBeUndefined()
})
