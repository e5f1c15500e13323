import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { DatabaseSync } from "node:sqlite"

/**
 * Home folders as an older version, a full disk or a text editor leaves them. Files are copied from the folders beside
 * this one; links, databases and damage are created here. Each messenger's login is incomplete, so that no test ever
 * calls a real service.
 */
const homes = {
  "2026.6.5"(home: string) {
    fillFrom("chats", home)
    fillFrom("2026.6.5", home)
    link(home, ".brantlix/plugin-runtime-deps/brantlix-2026.6.5-4f1c/node_modules/brantlix")
    link(home, ".brantlix/extensions/wecom/node_modules/brantlix")
  },

  damaged(home: string) {
    fillFrom("chats", home)
    fillFrom("damaged", home)
    breakIndex(join(home, ".brantlix/state/brantlix.sqlite"))
    for (const id of ["discord", "qqbot"]) {
      const plugin = join(home, ".brantlix/extensions", id)
      cpSync(join(import.meta.dirname, "../../resources/brantlix-plugins", id), plugin, { recursive: true })
      link(plugin, "node_modules/brantlix")
    }
    rmSync(join(home, ".brantlix/extensions/discord/index.js"))
    write(home, ".brantlix/plugins/installs.json", '{ "installRecords": { "disc')
    write(home, ".config/tessro/gateway-prelaunch-maintenance-cache.json", '{ "schemaVersion": 1, "ta')
    const marker = {
      schemaVersion: 1,
      sourceVersion: "2026.6.5",
      targetVersion: "2026.7.1",
      status: "snapshot-created",
      createdAt: "2026-07-02T08:00:00.000Z",
      files: ["config/brantlix.json"],
    }
    write(home, ".brantlix/migrations/tessro-brantlix-2026.7.1.json", JSON.stringify(marker))
  },

  /** Channels that the user has copied from instructions, without their plug-ins. */
  "by-hand"(home: string) {
    const config = {
      plugins: ["/opt/my-plugins/weather"],
      channels: {
        dingtalk: { clientId: "ding-1" },
        feishu: { appId: "cli_a1" },
        discord: { guilds: { 100: { channels: { 200: { allow: false } } } } },
      },
    }
    write(home, ".brantlix/brantlix.json", JSON.stringify(config))
  },
}

export type OldHome = keyof typeof homes

/** Creates a home folder, and returns its path. */
export function makeHome(name: OldHome): string {
  const home = mkdtempSync(join(tmpdir(), `tessro-home-${name}-`))
  homes[name](home)
  return home
}

function fillFrom(folder: string, home: string) {
  const source = join(import.meta.dirname, folder)
  for (const file of readdirSync(source, { recursive: true, withFileTypes: true })) {
    if (!file.isFile()) continue
    const path = join(file.parentPath, file.name)
    const text = readFileSync(path, "utf8").replaceAll("{home}", home)
    const name = path.slice(source.length + 1)
    if (!name.endsWith(".sql")) write(home, name, text)
    else {
      mkdirSync(dirname(join(home, name)), { recursive: true })
      using database = new DatabaseSync(join(home, `${name}ite`))
      database.exec(text)
    }
  }
}

function write(home: string, name: string, text: string) {
  mkdirSync(dirname(join(home, name)), { recursive: true })
  writeFileSync(join(home, name), text)
}

/** Creates a link into the gateway of a Tessro that has been moved or deleted. */
function link(home: string, name: string) {
  mkdirSync(dirname(join(home, name)), { recursive: true })
  symlinkSync("/opt/old-tessro/node_modules/brantlix", join(home, name))
}

/** The header stays valid and the rows can be read, but a search by key fails with a malformed database. */
function breakIndex(path: string) {
  using database = new DatabaseSync(path)
  const { rootpage } = database
    .prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'sqlite_autoindex_acp_replay_sessions_1'")
    .get() as { rootpage: number }
  const { page_size } = database.prepare("PRAGMA page_size").get() as { page_size: number }
  database.close()
  const bytes = readFileSync(path)
  bytes.fill(0xff, (rootpage - 1) * page_size, rootpage * page_size)
  writeFileSync(path, bytes)
}
