/*
 * Starts a real gateway on a temporary home to check that it accepts what the maintenance
 * installs. The first start has to load the plug-in of each listed messenger; then three plug-ins
 * are tampered with in different ways, and a second start has to name the reason for each.
 */
import { afterEach, expect, test } from "vitest"
import { startGateway, type TestGateway } from "../../../gateway/testing/gateway.ts"
import { app } from "../../../shell/fake-shell.ts"
import { defaultSettings } from "../../core/settings/default-settings.ts"
import { getBrantlixPackageDir } from "../config/paths.ts"
import { runPrelaunchMaintenance } from "../launch/maintenance.ts"
import { removeManagedInstallRecords } from "./records/trust-plugin.ts"
import { temporaryState } from "./testing/state-dir.ts"

const messengers = ["dingtalk", "wecom", "feishu", "discord", "qqbot", "whatsapp", "brantlix-weixin"]
const config = {
  channels: Object.fromEntries(messengers.map(id => [id, { enabled: true }])),
  agents: { defaults: { imageGenerationModel: "tessro-openai-image/any" } },
}

const state = temporaryState()
let gateway: TestGateway | undefined
afterEach(() => gateway?.end())

async function start() {
  // Both starts use the same home, so the earlier gateway has to end before the next one reads the
  // changed files.
  await gateway?.end()
  // The messengers aren't to connect.
  const env = { BRANTLIX_SKIP_CHANNELS: "1" }
  gateway = await startGateway({ home: state.home(), env })
  const { channelAccounts } = await gateway.call("channels.status")
  return { errorOf: (id: string) => channelAccounts[id][0].lastError, errors: gateway.stderr() }
}

test("the gateway loads the plug-ins that the application installs, unless they were changed since", async () => {
  app.setPath("userData", state.path("user-data"))
  state.write("brantlix.json", config)
  // Needs the configuration written above, as the channels in it decide what is installed.
  await runPrelaunchMaintenance({ ...defaultSettings(), gatewayToken: "secret" }, getBrantlixPackageDir())

  const { errorOf, errors } = await start()
  expect(errors).not.toContain("not loaded")
  // Other errors are tolerated, as the messengers have no accounts to connect with. Just those
  // that mention a plug-in count.
  expect(messengers.map(errorOf).filter(error => /plug-in/.test(error))).toEqual([])

  const manifest = "extensions/discord/package.json"
  state.write(manifest, { ...state.readJson(manifest), version: "9.0.0" })
  removeManagedInstallRecords("wecom")
  // Read again rather than taken from `config`, which has no `plugins`: the allow list only exists
  // since the maintenance.
  const { plugins, ...settings } = state.readJson("brantlix.json")
  const allow = plugins.allow.filter((id: string) => id !== "dingtalk")
  state.write("brantlix.json", { ...settings, plugins: { ...plugins, allow } })
  const changed = await start()
  expect(changed.errorOf("discord")).toContain("version 1.0.0 was installed, and 9.0.0 lies there")
  expect(changed.errorOf("wecom")).toContain("it was not installed by Tessro")
  expect(changed.errorOf("dingtalk")).toContain("plugins.allow does not name it")
  // Feishu was left unchanged and shows that the refusals concern just the three others.
  expect(changed.errorOf("feishu")).not.toContain("plug-in")
})
