import { expect, test } from "vitest"
import { updateGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { assignChannelAccountToAgent, assignChannelToAgent, clearChannelBinding } from "./assign-channels.ts"
import { findAgentForChannel, removeBindings } from "./bindings.ts"

const home = temporaryHome()
const config = () => home.readJson(".brantlix/brantlix.json")

test("each account of a channel is bound to one agent, and other kinds of bindings are kept", async () => {
  const foreign = { agentId: "a", match: { channel: "telegram", peer: "x" } }
  const wide = { agentId: "A", match: { channel: "telegram" } }
  const agents = { list: [{ id: "main" }, { id: "a" }] }
  home.write(".brantlix/brantlix.json", { agents, bindings: [foreign, wide] })
  await assignChannelAccountToAgent("a", "telegram", " work ")
  await assignChannelAccountToAgent("main", "telegram", "work")
  await assignChannelToAgent("a", "telegram")
  expect(config().bindings).toEqual([
    foreign,
    wide,
    { agentId: "main", match: { channel: "telegram", accountId: "work" } },
    { agentId: "a", match: { channel: "telegram", accountId: "a" } },
  ])
  expect(await findAgentForChannel("telegram", "work")).toBe("main")
  expect(await findAgentForChannel("telegram", "other")).toBe("a")
  expect(await findAgentForChannel("discord")).toBe(null)
  await expect(assignChannelToAgent("b", "telegram")).rejects.toThrow('Agent "b" not found')

  await clearChannelBinding("telegram")
  expect(config().bindings).toHaveLength(3)
  await updateGatewayConfig(config => removeBindings(config, "telegram"))
  expect(config().bindings).toEqual([foreign])
})
