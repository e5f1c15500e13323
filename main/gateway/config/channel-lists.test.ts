/*
 * Checks which channels and accounts are listed for a configuration, and that a damaged file makes
 * the reader throw. WhatsApp depends on a folder on disk as well, so the tests work in a temporary
 * state folder.
 */
import { mkdirSync, writeFileSync } from "node:fs"
import { expect, test } from "vitest"
import { temporaryState } from "../plugins/testing/state-dir.ts"
import { listChannelAccounts, listConfiguredChannels, readConfiguredChannels } from "./channel-lists.ts"

const state = temporaryState()

test("a channel counts as configured if it is enabled and has settings", () => {
  // Only telegram qualifies: slack is disabled, line has no fields, and irc isn't an object.
  const channels = { telegram: { botToken: "t" }, slack: { token: "t", enabled: false }, line: {}, irc: null }
  expect(listConfiguredChannels({ channels })).toEqual(["telegram"])
  expect(listConfiguredChannels({})).toEqual([])
  mkdirSync(state.path("credentials/whatsapp/default"), { recursive: true })
  expect(listConfiguredChannels({ channels })).toEqual(["telegram", "whatsapp"])
})

test("a corrupt configuration isn't taken for one without channels", async () => {
  // This needs an empty state folder: the login made in the test above would add "whatsapp".
  expect((await readConfiguredChannels()).channels).toEqual([])
  mkdirSync(state.path(), { recursive: true })
  writeFileSync(state.path("brantlix.json"), '{ "channels": { "disc')
  await expect(readConfiguredChannels()).rejects.toThrow("is damaged")
})

test.each([
  [
    { accounts: { b: {}, default: {}, a: {} } },
    { defaultAccountId: "default", accountIds: ["default", "a", "b"] },
  ],
  [
    { accounts: { b: {}, a: {} }, defaultAccount: "gone" },
    { defaultAccountId: "a", accountIds: ["a", "b"] },
  ],
  [
    { token: "t", accounts: {} },
    { defaultAccountId: "default", accountIds: ["default"] },
  ],
  [{ enabled: true, accounts: {} }, undefined],
  [{ token: "t", enabled: false }, undefined],
])("lists the accounts of %j, and the default one", (channel, accounts) => {
  // In the second case "gone" isn't among a and b, so the first id, "a", becomes the default.
  expect(listChannelAccounts({ channels: { discord: channel } }).discord).toEqual(accounts)
})
