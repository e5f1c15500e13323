import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { start } from "../../testing/chat.ts"
import { installPlugin } from "../../testing/services/plugin.ts"

test.each([
  ["has no record of its installation", { hasRecord: false }, {}, "it was not installed by Tessro"],
  [
    "has another version than its record",
    { recordedVersion: "0.9.0" },
    {},
    "version 0.9.0 was installed, and 1.0.0 lies there",
  ],
  ["isn't in plugins.allow", {}, { allow: ["wecom"] }, "plugins.allow does not name it"],
  [
    "is disabled",
    {},
    { entries: { discord: { enabled: false } } },
    "plugins.entries.discord.enabled is false",
  ],
])("a plug-in isn't loaded, and the status says why, if it %s", async (_, folder, plugins, reason) => {
  const home = mkdtempSync(join(tmpdir(), "plugins-"))
  installPlugin(home, "discord", folder)
  const gateway = await start({ home, config: { plugins, channels: { discord: { token: "x" } } } })
  const { channelAccounts } = await gateway.call("channels.status")
  expect(channelAccounts.discord[0].lastError).toBe(`The plug-in discord is not loaded: ${reason}`)
})
