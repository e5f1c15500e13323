import { open, readdir, readFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { app } from "#shell"
import { listAgentFolders } from "../../gateway/config/agent-folders.ts"
import { getBrantlixConfigPath, getBrantlixStateDir } from "../../gateway/config/paths.ts"

/**
 * Overwrites former keys with asterisks, in the gateway's configuration and wherever copies of it can be: corrupt files
 * that were kept, backups, and the folders of all agents, including deleted ones. Changes the files in place, which
 * also works if they are corrupt or the disk is full.
 */
export async function redactKeys(keys: string[]): Promise<void> {
  if (!keys.length) return
  // The keys as they are escaped in JSON.
  const texts = keys.map(key => JSON.stringify(key).slice(1, -1))
  const results = await Promise.allSettled((await listFiles()).map(path => redactFile(path, texts)))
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
    // Only copies such as `x.json.tessro-corrupt`. The application's files in use are written by their owner alone.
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

async function redactFile(path: string, texts: string[]): Promise<void> {
  const isIn = (content: Buffer) => texts.some(text => content.includes(text))
  if (!isIn(await readFile(path))) return
  // The gateway may replace the file meanwhile (an atomic write). One open file is read and written, so the positions
  // are right.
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
