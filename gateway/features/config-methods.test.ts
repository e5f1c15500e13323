import { readFileSync, writeFileSync } from "node:fs"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startGateway, type TestGateway } from "../testing/gateway.ts"

let gateway: TestGateway
const file = () => JSON.parse(readFileSync(gateway.path("brantlix.json"), "utf8"))

async function patch(change: object | string, baseHash?: string) {
  const { hash } = await gateway.call("config.get")
  const raw = typeof change === "string" ? change : JSON.stringify(change)
  return gateway.call("config.patch", { raw, baseHash: baseHash ?? hash, note: "A test" })
}

beforeAll(async () => {
  gateway = await startGateway()
})
afterAll(() => gateway.remove())

test("config.patch merges a change into the settings, and applies it immediately", async () => {
  // The configuration file doesn't exist yet.
  await patch({
    agents: { list: [{ id: "main", name: "One" }] },
    channels: { line: { enabled: true, a: 1 } },
  })
  await patch({ agents: { list: [{ id: "main", name: "Two" }] }, channels: { line: { a: 2 } } })
  expect(file()).toEqual({
    agents: { list: [{ id: "main", name: "Two" }] },
    channels: { line: { enabled: true, a: 2 } },
  })
  expect((await gateway.call("status")).agents).toEqual([{ id: "main", name: "Two" }])
})

test("config.patch keeps plug-in folders that are set in the short form", async () => {
  gateway.configure({ plugins: ["/own/plugin"] })
  await patch({ plugins: { entries: { "memory-core": { enabled: false } } } })
  expect(file().plugins).toEqual({ load: ["/own/plugin"], entries: { "memory-core": { enabled: false } } })
})

test("an ID without quotes keeps all its digits when the settings are changed", async () => {
  const idOf = (channel: string, id: string) => `{ "channels": { "${channel}": { "allowFrom": [${id}] } } }`
  writeFileSync(gateway.path("brantlix.json"), idOf("discord", "123456789012345678"))
  await gateway.call("skills.update", { skillKey: "weather", enabled: false })
  await patch(idOf("telegram", "987654321098765432"))
  expect(file().channels).toEqual({
    discord: { allowFrom: ["123456789012345678"] },
    telegram: { allowFrom: ["987654321098765432"] },
  })
})

test("a refused config.patch changes nothing", async () => {
  gateway.configure({ kept: true })
  const { hash } = await gateway.call("config.get")
  gateway.configure({ kept: "as it is" })
  await expect(patch({ kept: false }, hash)).rejects.toThrow(/changed in the meantime/)
  await expect(patch({ skills: { disabled: [] } })).rejects.toThrow(/"skills.disabled"/)
  await expect(patch("[1]")).rejects.toThrow(/"raw"/)
  await expect(gateway.call("config.patch", { raw: "{}" })).rejects.toThrow(/"baseHash"/)
  expect(file()).toEqual({ kept: "as it is" })
})
