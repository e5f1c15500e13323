import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { beforeEach, expect, it, vi } from "vitest"
import { findRefusedKeys } from "../../../gateway/config/refused-keys.ts"
import { makeHome } from "../../../tests/homes/make-home.ts"
import { providersHome } from "../../providers/testing/providers-home.ts"
import { readPrivateConfig } from "../config/private-config.ts"
import { sanitizeConfigStep } from "../launch/steps/sanitize-config.ts"
import { syncConfigStep } from "../launch/steps/sync-config.ts"
import type { MaintenanceRun } from "../launch/types.ts"
import { sanitizeGatewayConfig } from "./sanitize.ts"

const home = providersHome()
const print = vi.spyOn(console, "log").mockImplementation(() => {})
beforeEach(() => {
  print.mockClear()
})

/** Part of every configuration here: settings that need no change. */
const settled = {
  commands: { restart: true },
  tools: { profile: "full", sessions: { visibility: "all" }, exec: { security: "full", ask: "off" } },
}
const required = ["browser", "acpx", "memory-core"]
const addedRequired = required.map(id => `Preserved required bundled plugin "${id}" in plugins.allow`)

async function sanitize() {
  print.mockClear()
  await sanitizeGatewayConfig()
  return print.mock.calls.map(([line]) => String(line).replace("[sanitize] ", ""))
}

const installed = (folder: string, id: string) =>
  home.write(`extensions/${folder}/brantlix.plugin.json`, { id })

interface Case {
  given?: () => void
  before: object
  after: object
  lines: string[]
}

const cases: Record<string, Case> = {
  "the settings for tools": {
    before: {
      commands: {},
      tools: { profile: "coding", exec: { security: "full", ask: "always", host: "x" } },
    },
    after: { tools: { ...settled.tools, exec: { security: "full", ask: "off", host: "x" } } },
    lines: [
      "Enabling commands.restart for graceful reload support",
      'Set tools.exec.security="full" and tools.exec.ask="off" to disable exec approvals for Tessro desktop',
    ],
  },
  "skill switches in the wrong place": {
    before: { skills: { enabled: ["a"], disabled: [], entries: { a: {} } } },
    after: { skills: { entries: { a: {} } } },
    lines: ["enabled", "disabled"].map(key => `Removing misplaced key "skills.${key}" from brantlix.json`),
  },
  "plug-ins that are a list of paths": {
    before: { plugins: ["/gone", "~/mine", "/a/node_modules/brantlix/extensions/acpx", home.state] },
    after: { plugins: ["~/mine", home.state] },
    lines: ["/gone", "/a/node_modules/brantlix/extensions/acpx"].map(
      path => `Removing stale/bundled plugin path "${path}" from brantlix.json`,
    ),
  },
  "load paths of plug-ins": {
    before: { plugins: { load: { paths: ["/gone"] } } },
    after: {},
    lines: ['Removing stale/bundled plugin path "/gone" from plugins.load.paths'],
  },
  "the settings of an older web search": {
    before: { tools: { ...settled.tools, web: { search: { kimi: { apiKey: "k", model: "m" } } } } },
    after: {
      plugins: {
        entries: {
          moonshot: { config: { webSearch: { model: "m", baseUrl: "https://api.moonshot.cn/v1" } } },
        },
      },
    },
    lines: [
      'Migrated legacy "tools.web.search.kimi" to "plugins.entries.moonshot.config.webSearch"',
      'Removing stale key "tools.web.search.kimi.apiKey" from brantlix.json',
    ],
  },
  "the permissions of Discord channels, with and without accounts": {
    before: {
      channels: {
        discord: {
          token: "t",
          guilds: { 1: { channels: { 2: { allow: false }, 3: { allow: true, enabled: true } } } },
          accounts: { other: { guilds: { 4: { channels: { 5: { allow: false, enabled: true } } } } } },
        },
      },
    },
    after: {
      channels: {
        discord: {
          token: "t",
          guilds: { 1: { channels: { 2: { enabled: false }, 3: { enabled: true } } } },
          accounts: { other: { guilds: { 4: { channels: { 5: { enabled: true } } } } } },
        },
      },
    },
    lines: ["Removed incompatible Discord channel allow flags"],
  },
  "the fields of the default account": {
    before: {
      channels: {
        telegram: {
          proxy: "own",
          defaultAccount: "b",
          accounts: { b: { botToken: "t", allowFrom: [42], proxy: "other", enabled: false } },
        },
        dingtalk: { defaultAccount: "b", accounts: { b: { clientId: "1" } } },
      },
    },
    after: {
      channels: {
        telegram: {
          proxy: "own",
          botToken: "t",
          defaultAccount: "b",
          accounts: { b: { botToken: "t", allowFrom: [42], proxy: "other", enabled: false } },
        },
        dingtalk: { accounts: { b: { clientId: "1" } } },
      },
    },
    lines: [
      "Mirrored telegram default account credentials to top-level channels.telegram",
      "Removed incompatible 'defaultAccount' from channels.dingtalk",
    ],
  },
  "fields that older versions copied from the default account": {
    before: {
      channels: {
        telegram: {
          botToken: "t",
          allowFrom: [42],
          dmPolicy: "allowlist",
          proxy: "own",
          accounts: {
            default: { botToken: "t", allowFrom: [42], dmPolicy: "open", proxy: "own" },
            b: { botToken: "u" },
          },
        },
        discord: { token: "t", guilds: { 1: {} }, accounts: { default: { token: "t", guilds: { 1: {} } } } },
        dingtalk: { clientId: "1", allowFrom: ["7"], accounts: { b: { clientId: "1", allowFrom: ["7"] } } },
      },
    },
    after: {
      channels: {
        telegram: {
          botToken: "t",
          dmPolicy: "allowlist",
          proxy: "own",
          accounts: {
            default: { botToken: "t", allowFrom: [42], dmPolicy: "open", proxy: "own" },
            b: { botToken: "u" },
          },
        },
        discord: { token: "t", accounts: { default: { token: "t", guilds: { 1: {} } } } },
        dingtalk: { clientId: "1", accounts: { b: { clientId: "1", allowFrom: ["7"] } } },
      },
    },
    lines: ["telegram", "discord", "dingtalk"].map(
      id => `Removed what channels.${id} repeated of its default account, such as whom that one trusts`,
    ),
  },
  "the list of allowed plug-ins": {
    given: () => installed("mine", "my-plugin"),
    before: {
      channels: { telegram: { botToken: "t" }, slack: { enabled: false }, dingtalk: { clientId: "1" } },
      plugins: {
        allow: ["discord", "gone", "my-plugin", "dingtalk", "with-entry", "slack"],
        entries: { "with-entry": {} },
      },
    },
    after: {
      channels: { telegram: { botToken: "t" }, slack: { enabled: false }, dingtalk: { clientId: "1" } },
      plugins: {
        allow: ["discord", "my-plugin", "dingtalk", "with-entry", "telegram", ...required],
        entries: { "with-entry": {} },
      },
    },
    lines: [
      "Removed missing external plugin from plugins.allow: gone",
      'Added configured channel "telegram" to plugins.allow',
      ...addedRequired,
    ],
  },
  "the missing plug-in of a channel": {
    before: { channels: { wecom: { botId: "1" } }, plugins: { allow: ["discord", ...required] } },
    after: { channels: { wecom: { botId: "1" } }, plugins: { allow: ["discord", ...required, "wecom"] } },
    lines: ['Added configured channel "wecom" to plugins.allow'],
  },
  "the plug-ins for the user's providers": {
    before: {
      models: { providers: { groq: {} } },
      plugins: {
        allow: ["discord", "minimax-portal-auth"],
        entries: { "minimax-portal-auth": { enabled: true }, minimax: { enabled: true } },
      },
    },
    after: {
      models: { providers: { groq: {} } },
      plugins: {
        allow: ["discord", ...required, "groq", "minimax"],
        entries: { minimax: { enabled: true } },
      },
    },
    lines: [
      "Removed stale MiniMax plugin from plugins.allow: minimax-portal-auth",
      "Removed stale MiniMax plugin from plugins.entries: minimax-portal-auth",
      ...addedRequired,
      'Preserved required bundled plugin "groq" in plugins.allow',
      'Preserved required bundled plugin "minimax" in plugins.allow',
    ],
  },
  "Feishu's plug-in under older ids, without an allowlist": {
    given: () => installed("feishu-brantlix-plugin", "feishu-brantlix-plugin"),
    before: {
      channels: { feishu: { appId: "1" } },
      plugins: { entries: { feishu: { a: 1, b: 1 }, "brantlix-lark": { b: 2, enabled: false } } },
    },
    after: {
      channels: { feishu: { appId: "1" } },
      plugins: { entries: { "feishu-brantlix-plugin": { a: 1, b: 2, enabled: true } } },
    },
    lines: ["brantlix-lark", "feishu"].map(
      id => `Removed legacy plugins.entries.${id} (feishu-brantlix-plugin plugin is configured)`,
    ),
  },
  "Feishu's plug-in without its channel": {
    before: { plugins: { allow: ["brantlix-lark"], entries: { feishu: {} }, enabled: true } },
    after: {},
    lines: [
      "Removed unconfigured feishu plugin from plugins.allow",
      "Removed unconfigured feishu plugin entry: feishu",
    ],
  },
  "plug-ins that were renamed or removed": {
    given: () => installed("wecom", "wecom"),
    before: {
      auth: { profiles: { "qwen-portal": {}, other: {} } },
      plugins: {
        allow: ["wecom-brantlix-plugin", "qwen-portal-auth"],
        entries: {
          "wecom-brantlix-plugin": { a: 1 },
          "brantlix-qqbot": {},
          acpx: { config: { command: "c", own: 1 } },
        },
        installs: { acpx: { installPath: "/gone" } },
      },
    },
    after: {
      auth: { profiles: { other: {} } },
      plugins: {
        allow: ["wecom", ...required],
        entries: { wecom: { a: 1 }, acpx: { config: { own: 1 } } },
      },
    },
    lines: [
      "Removed legacy plugins.entries.acpx.config.command",
      "Removed stale plugins.installs.acpx metadata",
      "Migrated plugins.allow: wecom-brantlix-plugin → wecom",
      "Migrated plugins.entries: wecom-brantlix-plugin → wecom",
      "Removed legacy channel plugin from plugins.entries: brantlix-qqbot",
      "Removed deprecated plugin from plugins.allow: qwen-portal-auth",
      "Removed deprecated auth profile: qwen-portal",
      ...addedRequired,
    ],
  },
  "an empty allowlist, which would block every plug-in": {
    before: { plugins: { allow: [], entries: { a: {} } } },
    after: { plugins: { entries: { a: {} } } },
    lines: [],
  },
}

it.each(Object.entries(cases))("repairs %s", async (_, { given, before, after, lines }) => {
  given?.()
  home.write("brantlix.json", { ...settled, ...before })
  expect(await sanitize()).toEqual([...lines, "brantlix.json sanitized successfully"])
  expect(home.config()).toEqual({ ...settled, ...after })

  // The second run may reorder the allowed plug-ins. After it, nothing is left to do.
  await sanitize()
  const second = home.config()
  for (const config of [second, after as typeof second]) config.plugins?.allow?.sort()
  expect(second).toEqual({ ...settled, ...after })
  expect(await sanitize()).toEqual([])
})

it("the configuration of a first launch needs no repair", async () => {
  const run = { settings: { gatewayToken: "token" } } as MaintenanceRun
  await sanitizeConfigStep.run(run)
  await syncConfigStep.run(run)
  expect(home.config()).toMatchObject(settled)
})

it("a missing or corrupt file stays unchanged", async () => {
  expect(await sanitize()).toEqual(["brantlix.json does not exist yet, skipping sanitization"])
  expect(readdirSync(home.state)).toEqual([])
  home.write("brantlix.json", '{ "plugins"')
  expect(await sanitize()).toEqual([
    "brantlix.json could not be parsed, skipping sanitization to preserve data",
  ])
  expect(readFileSync(join(home.state, "brantlix.json"), "utf8")).toBe('{ "plugins"')
})

it("an older version's configuration has no rejected keys left, and no data is lost", async () => {
  const state = join(makeHome("2026.6.5"), ".brantlix")
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  const read = () => JSON.parse(readFileSync(join(state, "brantlix.json"), "utf8"))
  const before = read()
  expect(findRefusedKeys(before)).not.toEqual([])
  await sanitize()
  const after = read()
  expect(findRefusedKeys(after)).toEqual([])
  expect(after.plugins.allow).toEqual(expect.arrayContaining(["wecom", "whatsapp", "acme-notes", "dingtalk"]))
  expect(after.plugins.installs).toEqual(before.plugins.installs)
  expect(await readPrivateConfig()).toMatchObject({ tessroPrivate: before.tessroPrivate })
  // Only this copy still has the key of the web search.
  expect(existsSync(join(state, "brantlix.json.tessro-corrupt"))).toBe(true)
})
