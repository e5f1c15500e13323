import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { start } from "../../testing/chat.ts"
import { installPlugin } from "../../testing/services/plugin.ts"

test.each([
  ["no record", { hasRecord: false }, {}, "it was not installed by Tessro"],
  ["another version", { recordedVersion: "0.9.0" }, {}, "version 0.9.0 was installed, and 1.0.0 lies there"],
  ["not allowed", {}, { allow: ["wecom"] }, "plugins.allow does not name it"],
  [
    "switched off",
    {},
    { entries: { discord: { enabled: false } } },
    "plugins.entries.discord.enabled is false",
  ],
])("a plug-in with %s is not run, and says why", async (_, folder, plugins, reason) => {
  const home = mkdtempSync(join(tmpdir(), "plugins-"))
  installPlugin(home, "discord", folder)
  const gateway = await start({ home, config: { plugins, channels: { discord: { token: "x" } } } })
  const { channelAccounts } = await gateway.call("channels.status")
  expect(channelAccounts.discord[0].lastError).toBe(`The plug-in discord is not loaded: ${reason}`)
})
