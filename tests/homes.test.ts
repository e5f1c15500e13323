/** Starts Tessro with what older versions, crashes and text editors leave behind. */

import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { join } from "node:path"
import { DatabaseSync } from "node:sqlite"
import { afterEach, expect, test } from "vitest"
import type { TestControl } from "../gateway/testing/control/test-control.ts"
import { ask, lastReply } from "./ask.ts"
import { callHost } from "./call-host.ts"
import { makeHome, type OldHome } from "./homes/make-home.ts"
import { type RunningApplication, startApplication } from "./start-application.ts"

let application: RunningApplication | undefined
afterEach(() => application?.end())

/** Starts the application as a user does, who clicks nothing until the gateway has started. */
async function start(home: string, options: TestControl = {}): Promise<RunningApplication> {
  await application?.end()
  const control = join(home, "control.json")
  writeFileSync(control, JSON.stringify({ ...options, turns: [[{ text: "All is well." }]] }))
  application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  await expect.poll(application.log, { timeout: 60_000 }).toContain("Gateway auto-start succeeded")
  return application
}

/** Returns the gateway's error for each messenger. */
async function channelErrors({ page }: RunningApplication): Promise<Record<string, string>> {
  const { channelAccounts } = (await callHost(page, "gateway", "rpc", { method: "channels.status" })) as {
    channelAccounts: Record<string, { lastError?: string }[]>
  }
  return Object.fromEntries(
    Object.entries(channelAccounts).map(([id, accounts]) => [id, String(accounts[0]!.lastError)]),
  )
}

const stateFile = (home: string, path: string) => join(home, ".brantlix", path)
const read = (home: string, path: string) => readFileSync(stateFile(home, path), "utf8")

function installRecords(home: string): Record<string, { version: string }> {
  using database = new DatabaseSync(stateFile(home, "state/brantlix.sqlite"), { readOnly: true })
  return JSON.parse(
    String(database.prepare("SELECT install_records_json AS text FROM installed_plugin_index").get()!.text),
  )
}

/** Returns what a start with nothing to repair has to leave alone. */
function snapshotOf(home: string) {
  const extensions = stateFile(home, "extensions")
  const files = readdirSync(extensions, { recursive: true, encoding: "utf8" }).filter(
    path => !path.includes("node_modules/brantlix/"),
  )
  return {
    config: read(home, "brantlix.json"),
    records: installRecords(home),
    files: files.sort().map(path => `${path} ${statSync(join(extensions, path)).mtimeMs}`),
  }
}

interface Row {
  channels: string[]
  hasChats: boolean
  /** Further checks after the first start. */
  check(home: string, started: RunningApplication): void
}

const rows: Record<OldHome, Row> = {
  "2026.6.5": {
    channels: ["dingtalk", "discord", "feishu", "wecom", "whatsapp"],
    hasChats: true,
    check(home, { log }) {
      expect(log()).not.toContain("doctor")
      expect(installRecords(home)).toMatchObject({ "acme-notes": { version: "0.3.0" } })
      expect(read(home, "memory/notes.md.migrated.2")).toContain("kitchen")
      expect(read(home, "credentials/whatsapp/default/creds.json")).toContain("a phone")
      const { channels, skills, plugins } = JSON.parse(read(home, "brantlix.json"))
      expect(channels.discord.accounts.second.guilds[101].channels[202]).toEqual({ enabled: false })
      expect(skills.entries).toMatchObject({ weather: { enabled: false } })
      expect(plugins.installs).toHaveProperty("acme-notes")
    },
  },
  damaged: {
    channels: ["discord", "qqbot"],
    hasChats: true,
    check(home) {
      expect(read(home, "plugins/installs.json.tessro-corrupt")).toContain("installRecords")
      expect(existsSync(stateFile(home, "state/brantlix.sqlite.tessro-corrupt"))).toBe(true)
    },
  },
  "by-hand": {
    channels: ["dingtalk", "discord", "feishu"],
    hasChats: false,
    check(home) {
      const { channels } = JSON.parse(read(home, "brantlix.json"))
      expect(channels.discord.guilds[100].channels[200]).toEqual({ enabled: false })
    },
  },
}

test.each(Object.entries(rows))(
  `the first start repairs the old home "%s", and later ones leave it unchanged`,
  async (name, row) => {
    const home = makeHome(name as OldHome)
    const started = await start(home)
    const { page } = started
    const errors = await channelErrors(started)
    expect(Object.keys(errors).sort()).toEqual(row.channels)
    // None has a complete login, but every one has its plug-in.
    expect(Object.values(errors).filter(error => error.includes("plug-in"))).toEqual([])
    if (row.hasChats) {
      const folder = page.getByTestId("session-history").locator("section", { hasText: "garden" })
      await folder.getByText("Older").click()
      await folder.getByText("When do I sow tomatoes?").click()
      await expect.poll(() => lastReply(page)).toContain("Indoors in March.")
    }
    await ask(page, "Is everything there?")
    await expect.poll(() => lastReply(page)).toContain("All is well.")
    row.check(home, started)

    await start(home)
    await start(home)
    await application!.end()
    const before = snapshotOf(home)
    await start(home)
    await application!.end()
    expect(snapshotOf(home)).toEqual(before)
  },
)

test("a plug-in is removed with its channel, but not because the configuration is corrupt", async () => {
  const home = makeHome("by-hand")
  const plugins = () => readdirSync(stateFile(home, "extensions")).sort()
  await start(home)
  await application!.end()
  expect(plugins()).toEqual(["dingtalk", "discord", "feishu-brantlix-plugin", "tessro-doubao-search"])

  const config = JSON.parse(read(home, "brantlix.json"))
  delete config.channels.dingtalk
  const text = JSON.stringify(config, null, 2)
  writeFileSync(stateFile(home, "brantlix.json"), text)
  await start(home)
  await application!.end()
  const rest = ["discord", "feishu-brantlix-plugin", "tessro-doubao-search"]
  expect(plugins()).toEqual(rest)

  writeFileSync(stateFile(home, "brantlix.json"), text.slice(0, text.length / 2))
  const errors = await channelErrors(await start(home))
  expect(Object.keys(errors).sort()).toEqual(["discord", "feishu"])
  expect(Object.values(errors).filter(error => error.includes("plug-in"))).toEqual([])
  expect(plugins()).toEqual(rest)
})

test("a setting that only the gateway rejects is removed, and the old configuration is kept", async () => {
  const home = makeHome("by-hand")
  const config = JSON.parse(read(home, "brantlix.json"))
  config.session = { mood: "sunny" }
  writeFileSync(stateFile(home, "brantlix.json"), JSON.stringify(config))
  const { log } = await start(home, { refuseKeys: ["session.mood"] })
  expect(log()).toContain("Brantlix doctor repair completed")
  expect(read(home, "brantlix.json")).not.toContain("sunny")
  expect(read(home, "brantlix.json.tessro-corrupt")).toContain("sunny")
})

test("unreadable accounts and browser preferences don't prevent chatting", async () => {
  const home = makeHome("by-hand")
  const userData = join(home, ".config/tessro")
  mkdirSync(join(userData, "browser/Default/Preferences/mine"), { recursive: true })
  // A link to itself, which not even root can read.
  const accounts = join(userData, "tessro-providers.json")
  symlinkSync(accounts, accounts)
  const { page } = await start(home)
  await ask(page, "Are you there?")
  await expect.poll(() => lastReply(page)).toContain("All is well.")
  await expect(callHost(page, "providers", "accounts")).rejects.toThrow(accounts)
})

test("a path that can't be written is named in the settings, and Restart retries", async () => {
  const home = makeHome("by-hand")
  const inTheWay = stateFile(home, "migrations")
  writeFileSync(inTheWay, "")
  // Otherwise, the gateway's failed start would report the file.
  const userData = join(home, ".config/tessro")
  mkdirSync(userData, { recursive: true })
  writeFileSync(join(userData, "settings.json"), JSON.stringify({ gatewayAutoStart: false }))
  application = await startApplication(home, {})
  const { page, log } = application
  await page.getByTestId("sidebar-nav-settings").click()
  await page.getByRole("alert").getByText(`${inTheWay} can't be read or written`).waitFor()
  rmSync(inTheWay)
  await page.getByRole("button", { name: "Restart", exact: true }).click()
  await expect.poll(log, { timeout: 60_000 }).toContain("starting -> running")
})
