/*
 * Runs the reading, updating and launch defaults of the configuration against real files in a
 * temporary folder. An update goes through the lock, the parsed file, the test's change and an
 * atomic write, and the tests then compare what is on disk. They cover damaged files, values of
 * the user's that must survive, the separate file of private keys, and permissions.
 */
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, it, vi } from "vitest"
import {
  readGatewayConfig,
  readGatewayConfigRaw,
  updateGatewayConfig,
  updateGatewayConfigRaw,
} from "./gateway-config.ts"
import { backUpFile } from "./quarantine-config.ts"
import { syncGatewayRuntimeDefaults } from "./sync-before-launch.ts"

let home: string
let config: string
let sideFile: string

beforeEach(() => {
  // The "state" folder doesn't exist yet, so the first update has to create it, and a test can
  // check the mode it gets.
  home = join(mkdtempSync(join(tmpdir(), "tessro-config-")), "state")
  config = join(home, "brantlix.json")
  sideFile = join(home, "tessro-private-config.json")
  vi.stubEnv("BRANTLIX_STATE_DIR", home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  // Goes one level up, to the folder that `mkdtempSync` made, since `home` is only its child.
  rmSync(join(home, ".."), { recursive: true, force: true })
})

const read = (path: string) => JSON.parse(readFileSync(path, "utf8"))
/**
 * The mask drops the bits of the file type: 0o100600 becomes "600".
 */
const modeOf = (path: string) => (statSync(path).mode & 0o777).toString(8)

it("a corrupt configuration is never overwritten, and its last good copy is read", async () => {
  // An update that changes nothing still writes the file, because it sets `commands.restart`. It
  // also creates the folder that the next line writes to.
  await updateGatewayConfig(() => {})
  const damaged = '{ "gateway": { "auth": { "token": "secret'
  writeFileSync(config, damaged)
  for (const update of [updateGatewayConfig, updateGatewayConfigRaw]) {
    // If an update succeeded, `failure` would be undefined, and the next check would fail.
    const failure = await update(() => {}).catch(error => error.message)
    expect(failure).toContain(config)
    // Error messages can end up in logs, so they may name the file but quote nothing of it.
    expect(failure).not.toContain("secret")
  }
  await expect(syncGatewayRuntimeDefaults("token")).rejects.toThrow(config)
  expect(readFileSync(config, "utf8")).toBe(damaged)
  // There is no last good copy yet, and a missing file reads as {}.
  expect(await readGatewayConfig()).toEqual({})
  // The gateway now uses this copy, so the application has to read it, too.
  writeFileSync(`${config}.last-good`, '{ "agents": { "list": [{ "id": "research" }] } }')
  expect(await readGatewayConfig()).toEqual({ agents: { list: [{ id: "research" }] } })
})

it.each(["agents", "gateway.controlUi", "tools.web", "commands", "browser"])(
  "a list of the user's at %s isn't overwritten, and the other defaults are set",
  async place => {
    // Builds the object from the inside out: "gateway.controlUi" becomes { gateway: { controlUi:
    // ["mine"] } }. In the case of "commands", even the restart flag of the update meets a list,
    // and `applyEach` logs that instead of failing.
    const own = place.split(".").reduceRight<unknown>((value, key) => ({ [key]: value }), ["mine"])
    await updateGatewayConfig(all => {
      Object.assign(all, own, { plugins: { allow: [] }, channels: { dingtalk: { clientId: "1" } } })
    })
    await syncGatewayRuntimeDefaults("token")
    expect(read(config)).toMatchObject(own as object)
    expect(read(config).gateway.auth.token).toBe("token")
    expect(read(config).plugins.allow).toContain("dingtalk")
  },
)

// The id is above the largest safe integer, about 9e15, and would be saved as 123456789012345680.
// 1e20 is above it too, but stays a number because its source isn't made of digits alone.
it("a large id without quotes keeps all its digits", async () => {
  await updateGatewayConfig(() => {})
  writeFileSync(config, '{ "channels": { "discord": { "allowFrom": [123456789012345678, 0.5, 1e20] } } }')
  await updateGatewayConfigRaw(() => {})
  expect(read(config).channels.discord.allowFrom).toEqual(["123456789012345678", 0.5, 1e20])
})

it("the application's own keys are stored in a separate file", async () => {
  const own = {
    gateway: { PrivateNote: 1 },
    plugins: { entries: { x: { metadata: { a: 1 } } } },
    tessroPrivate: [1],
  }
  await updateGatewayConfig(all => {
    // The clone keeps `own` intact for the comparisons below, even if the update removes keys from
    // nested objects.
    Object.assign(all, structuredClone(own), { channels: { y: {} } })
  })
  // Objects that held only private keys stay behind empty.
  expect(read(config)).toEqual({
    gateway: {},
    plugins: { entries: { x: {} } },
    channels: { y: {} },
    commands: { restart: true },
  })
  expect(read(sideFile)).toEqual({ schemaVersion: 1, config: own })

  // The raw update never sees the private keys, so they have to survive it in their own file.
  await updateGatewayConfigRaw(all => {
    all.channels = {}
  })
  expect(await readGatewayConfig()).toEqual({ ...own, channels: {}, commands: { restart: true } })

  // The private keys alone don't make a configuration: without the gateway's file, the result is
  // {}.
  rmSync(config)
  expect(await readGatewayConfig()).toEqual({})
})

it("a corrupt file of the application's own keys is kept beside the new one", async () => {
  await updateGatewayConfig(() => {})
  // The second damaged file gets a number, so that it doesn't replace the first.
  for (const [text, keptAs] of [
    ["{ one", `${sideFile}.tessro-corrupt`],
    ["{ two", `${sideFile}.tessro-corrupt.2`],
  ]) {
    writeFileSync(sideFile, text!)
    await updateGatewayConfig(() => {})
    expect(readFileSync(keptAs!, "utf8")).toBe(text)
    expect(read(sideFile)).toEqual({ schemaVersion: 1, config: {} })
  }
})

it("all files are readable only by their owner, and a symlink remains one", async () => {
  await updateGatewayConfig(() => {})
  expect([home, config, sideFile].map(modeOf)).toEqual(["700", "600", "600"])

  const elsewhere = join(home, "dotfiles.json")
  // The target starts out readable by others, so that both the backup and the later write have to
  // narrow the mode.
  writeFileSync(elsewhere, "{}", { mode: 0o644 })
  rmSync(config)
  symlinkSync(elsewhere, config)
  await backUpFile(config)
  writeFileSync(sideFile, "damaged")
  chmodSync(sideFile, 0o644)
  await updateGatewayConfig(() => {})
  expect(lstatSync(config).isSymbolicLink()).toBe(true)
  // The write went through the link to its target. Replacing the link with a file would cut the
  // user's own file off.
  expect(read(elsewhere)).toEqual({ commands: { restart: true } })
  const kept = [config, sideFile].map(path => `${path}.tessro-corrupt`)
  expect([elsewhere, sideFile, ...kept].map(modeOf)).toEqual(["600", "600", "600", "600"])
})

it("nothing is written if the update returns false", async () => {
  await updateGatewayConfig(() => false)
  expect(existsSync(config)).toBe(false)
})

it("a first launch writes the token and the defaults", async () => {
  await syncGatewayRuntimeDefaults("the-token")
  const origins = ["file://", "http://127.0.0.1:18789", "http://localhost:18789"]
  expect(await readGatewayConfigRaw()).toEqual({
    gateway: {
      auth: { mode: "token", token: "the-token" },
      mode: "local",
      controlUi: { allowedOrigins: origins },
    },
    browser: {
      enabled: true,
      defaultProfile: "brantlix",
      ssrfPolicy: { dangerouslyAllowPrivateNetwork: true },
    },
    tools: {
      web: {
        fetch: { ssrfPolicy: { allowRfc2544BenchmarkRange: true, allowIpv6UniqueLocalRange: true } },
        search: { provider: "tessro-doubao", enabled: true },
      },
    },
    plugins: {
      enabled: true,
      allow: ["tessro-doubao-search"],
      entries: { "tessro-doubao-search": { enabled: true } },
    },
    agents: {
      defaults: {
        maxConcurrent: 4,
        subagents: { maxConcurrent: 4 },
        heartbeat: { every: "0m" },
        embeddedAgent: { executionContract: "persistent" },
        compaction: { truncateAfterCompaction: true, maxActiveTranscriptBytes: "20mb" },
        memorySearch: { sync: { embeddingBatchTimeoutSeconds: 30 } },
      },
    },
    diagnostics: { stuckSessionWarnMs: 120_000, stuckSessionAbortMs: 180_000 },
    session: { idleMinutes: 10_080 },
    commands: { restart: true },
  })
})

// Each value here collides with a default of the first launch, in type or in content.
it("the defaults don't replace what the user has set", async () => {
  const own = {
    agents: {
      list: [{ id: "a", heartbeat: {} }],
      defaults: { maxConcurrent: 9, compaction: { mode: "odd" } },
    },
    browser: { enabled: false, ssrfPolicy: "strict" },
    gateway: { mode: "remote", controlUi: { allowedOrigins: ["http://localhost:18789", 5, "http://other"] } },
    session: { resetByChannel: {} },
    plugins: ["/a/path"],
  }
  await updateGatewayConfig(all => {
    Object.assign(all, own)
  })
  await syncGatewayRuntimeDefaults("the-token")
  const all = read(config)
  expect(all.agents.defaults).toMatchObject({ maxConcurrent: 9, compaction: { mode: "default" } })
  // The first launch sets "0m" here, but in this configuration an agent has a heartbeat of its
  // own.
  expect(all.agents.defaults.heartbeat).toBeUndefined()
  expect(all.browser).toMatchObject(own.browser)
  expect(all.gateway.mode).toBe("remote")
  // The user's origins keep their place, the number 5 is dropped, and only the two missing
  // defaults are appended.
  expect(all.gateway.controlUi.allowedOrigins).toEqual([
    "http://localhost:18789",
    "http://other",
    "file://",
    "http://127.0.0.1:18789",
  ])
  // No `idleMinutes` is added beside the user's own reset settings.
  expect(all.session).toEqual(own.session)
  expect(all.plugins).toMatchObject({ load: ["/a/path"], enabled: true })
})

it("the plug-ins of the channels and the user's own are allowed", async () => {
  // One plug-in is listed by its path, the other is found in the extensions folder.
  const folders = { mine: join(home, "own-plugin"), notes: join(home, "extensions/notes") }
  await updateGatewayConfig(all => {
    const channels = { feishu: { appId: "1" }, telegram: { botToken: "t" } }
    Object.assign(all, { plugins: [folders.mine], channels })
  })
  for (const [id, folder] of Object.entries(folders)) {
    mkdirSync(folder, { recursive: true })
    // The manifest's id counts, not the folder's name: "own-plugin" is allowed as "mine".
    writeFileSync(join(folder, "brantlix.plugin.json"), JSON.stringify({ id }))
  }
  await syncGatewayRuntimeDefaults("the-token")
  const { allow } = read(config).plugins
  // Telegram adds nothing to the list, as it needs no separate plug-in.
  expect(allow).toEqual(["mine", "notes", "tessro-doubao-search", "feishu-brantlix-plugin"])
})
