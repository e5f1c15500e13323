/*
 * Keeps a list of agents in memory and lets the page create, rename, reassign and delete them.
 * Each edit goes through `change`, which waits, checks the id and returns a fresh snapshot. The
 * list is replaced rather than altered, so a snapshot handed out earlier keeps its old content.
 */
import type { AgentRecord, AgentsSnapshot } from "../../common/host/agents.ts"
import type { HostService } from "../../common/host-api.ts"
import { agentSessionKey } from "../../common/session-keys.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates agents with models and messengers. An agent with "gone" in its id, which comes from its first name, can't
 * be changed. With "?agents=1" in the page's URL, there is only the first one.
 */
const defaultModelRef = "anthropic/claude-opus-4-7"

/**
 * Starts from the inherited model, and `fields` come last so that they can override any default,
 * such as the workspace of the main agent.
 */
const agent = (id: string, name: string, fields?: Partial<AgentRecord>) => ({
  ...modelFields(null),
  id,
  name,
  isDefault: false,
  workspace: `~/.brantlix/workspace-${id}`,
  agentDir: `~/.brantlix/agents/${id}/agent`,
  mainSessionKey: agentSessionKey(id),
  channelTypes: [],
  ...fields,
})

let agents: AgentRecord[] = [
  agent("main", "Tessro", {
    isDefault: true,
    workspace: "~/.brantlix/workspace",
    channelTypes: ["telegram", "wechat"],
  }),
  agent("research", "Research", { ...modelFields("openai/gpt-5.5"), channelTypes: ["telegram", "discord"] }),
  agent("reviewer", "Reviewer of the site's redesign and its texts", {
    workspace: "/home/anna/site-redesign",
  }),
  agent("home", "家庭助理", { ...modelFields("ollama-3f2a91bc/qwen3:8b"), channelTypes: ["feishu"] }),
]
const count = urlOptions.get("agents")
// The option is a string, so "0" counts as given and leaves no agents.
if (count) agents = agents.slice(0, Number(count))

/**
 * Null means that the agent follows the default model: the display name becomes "claude-opus-4-7"
 * and `inheritedModel` is true. With "openai/gpt-5.5", it is "gpt-5.5" and false. A function
 * declaration is needed here, since `agent` calls it while the list above is being built.
 */
function modelFields(overrideModelRef: string | null) {
  const modelRef = overrideModelRef ?? defaultModelRef
  const modelDisplay = modelRef.split("/").at(-1)!
  return { modelDisplay, modelRef, overrideModelRef, inheritedModel: !overrideModelRef }
}

const snapshot = (): { success: true } & AgentsSnapshot => ({
  success: true,
  agents,
  defaultAgentId: "main",
  defaultModelRef,
  configuredChannelTypes: ["telegram", "wechat", "discord", "feishu"],
  channelOwners: { telegram: "main", "brantlix-weixin": "main", discord: "research", feishu: "home" },
  channelAccountOwners: {
    "telegram:default": "main",
    "telegram:research": "research",
    "brantlix-weixin:default": "main",
    "discord:research": "research",
    "feishu:home": "home",
  },
})

async function change(id: string, fields: Partial<AgentRecord>) {
  await new Promise(finished => setTimeout(finished, 300))
  // The check follows the delay, so an agent that was deleted in the meantime counts as not found.
  if (id.includes("gone") || !agents.some(known => known.id === id))
    throw new Error(`Agent "${id}" not found`)
  agents = agents.map(known => (known.id === id ? { ...known, ...fields } : known))
  return snapshot()
}

export const fakeAgents: Partial<HostService<"agents">> = {
  list: snapshot,
  async create({ name }) {
    // Each run of other characters becomes one hyphen: "Site & Texts" gives "site-texts".
    const id = name.toLowerCase().replaceAll(/[^a-z0-9]+/g, "-")
    agents = [...agents, agent(id, name)]
    // Changes no field; the call supplies the delay and the snapshot.
    return change(id, {})
  },
  update: ({ id, name }) => change(id, { name }),
  updateModel: ({ id, modelRef }) => change(id, modelFields(modelRef)),
  async delete({ id }) {
    // Used only for the delay and the check. Its snapshot still contains the agent, so a new one
    // is taken after the removal.
    await change(id, {})
    agents = agents.filter(known => known.id !== id)
    return snapshot()
  },
}
