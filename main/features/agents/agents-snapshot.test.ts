import { beforeEach, expect, test, vi } from "vitest"
import { buildAgentsSnapshot } from "./agents-snapshot.ts"

beforeEach(() => vi.stubEnv("HOME", "/nobody"))

test("without a configured agent, the list has the main one", () => {
  const config = { agents: { defaults: { model: { primary: "openai/gpt" } }, list: [{ name: "no id" }] } }
  expect(buildAgentsSnapshot(config)).toMatchObject({
    agents: [
      {
        id: "main",
        name: "Tessro",
        isDefault: true,
        modelDisplay: "gpt",
        inheritedModel: true,
        workspace: "~/.brantlix/workspace",
        agentDir: "~/.brantlix/agents/main/agent",
        mainSessionKey: "agent:main:main",
      },
    ],
    defaultAgentId: "main",
  })
})

test("of two agents whose ids differ only in case, only the first is listed", () => {
  const list = [{ id: "Research" }, { id: "main" }, { id: "research", default: true }]
  const { agents, defaultAgentId } = buildAgentsSnapshot({ agents: { list } })
  expect(agents.map(({ id }) => id)).toEqual(["Research", "main"])
  expect(defaultAgentId).toBe("Research")
})

const channels = {
  telegram: { accounts: { b: {}, default: {} } },
  "brantlix-weixin": { token: "t" },
  discord: { token: "t" },
  slack: { token: "t", enabled: false },
}
const list = [{ id: "a" }, { id: "B", default: true }]
const bind = (agentId: string, channel: string, accountId?: string) => ({
  agentId,
  match: accountId ? { channel, accountId } : { channel },
})

test("a channel belongs to the agent that it is bound to, or to the default agent", () => {
  const bindings = [
    bind("a", "telegram"),
    bind("B", "telegram", "b"),
    bind("b", "brantlix-weixin"),
    bind("a", "brantlix-weixin"),
    { agentId: "a", match: { channel: "discord", peer: "x" } },
  ]
  const snapshot = buildAgentsSnapshot({ agents: { list }, channels, bindings })
  expect(snapshot.channelOwners).toEqual({ telegram: "b", "brantlix-weixin": "a", discord: "b" })
  expect(snapshot.channelAccountOwners).toEqual({ "telegram:b": "b", "brantlix-weixin:default": "a" })
  expect(snapshot.agents.map(({ channelTypes }) => channelTypes)).toEqual([
    ["wechat"],
    ["telegram", "discord"],
  ])
  expect(snapshot.configuredChannelTypes).toEqual(["telegram", "wechat", "discord"])
})
