import { open, readdir, readFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { app } from "#shell"
import { listAgentFolders } from "../../gateway/config/agent-folders.ts"
import { getBrantlixConfigPath, getBrantlixStateDir } from "../../gateway/config/paths.ts"

/**
 * Puts stars in the place of keys that nobody may use any more, in the gateway's settings and in all copies of them:
 * those that were kept because they were damaged or about to change, and those of agents that have gone. It works in
 * damaged files and on a full disk too.
 */
export async function paintOverKeys(keys: string[]): Promise<void> {
  if (!keys.length) return
  // As they stand in JSON.
  const texts = keys.map(key => JSON.stringify(key).slice(1, -1))
  const results = await Promise.allSettled((await listFiles()).map(path => paintOver(path, texts)))
  const failure = results.find(result => result.status === "rejected")
  if (failure) throw failure.reason
}

async function listFiles(): Promise<string[]> {
  const config = getBrantlixConfigPath()
  const agentFolders = (await listAgentFolders()).map(id =>
    join(getBrantlixStateDir(), "agents", id, "agent"),
  )
  const found = await Promise.all([
    filesIn(dirname(config), basename(config)),
    // Without the application's own files that are in use: they have one owner each.
    filesIn(app.getPath("userData"), ".json."),
    ...agentFolders.map(folder => filesIn(folder, ".json")),
  ])
  return found.flat()
}

async function filesIn(folder: string, partOfName: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries
    .filter(entry => entry.isFile() && entry.name.includes(partOfName))
    .map(({ name }) => join(folder, name))
}

async function paintOver(path: string, texts: string[]): Promise<void> {
  const isIn = (content: Buffer) => texts.some(text => content.includes(text))
  if (!isIn(await readFile(path))) return
  // The gateway may put another file in its place meanwhile: only what was read here is written to.
  const file = await open(path, "r+")
  try {
    const content = await file.readFile()
    for (const text of texts) {
      for (let at = content.indexOf(text); at >= 0; at = content.indexOf(text, at + text.length)) {
        await file.write("*".repeat(text.length), at)
      }
    }
  } finally {
    await file.close()
  }
}
