import { existsSync } from "node:fs"
import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import { writeFileAtomic } from "../../../core/files/write-file-atomic.ts"
import { logger } from "../../../core/logger.ts"
import { isManagedFolder, leadsToNamesake, leadsToText, listWorkspaces } from "./workspaces.ts"

const identity = `# IDENTITY.md - Tessro

- **Name:** Tessro
- **Kind:** desktop AI assistant
- **Vibe:** concise, capable, and practical
- **Emoji:** 🐾
- **Avatar:**

Tessro uses a default desktop identity instead of chat-first bootstrap.
`

/** Parts of the `IDENTITY.md` that older gateways write for an agent that is to find its name in the first chat. */
const stockParts = ["# IDENTITY.md - Who Am I?", "_(pick something you like)_", "- **Name:**", "- **Emoji:**"]

/** Writes the identity into all workspaces. An error in one doesn't affect the others. */
export async function seedAllWorkspaceIdentities(): Promise<void> {
  for (const { dir, waitForGatewaySeed } of await listWorkspaces()) {
    await seedWorkspaceIdentity(dir, { createDir: waitForGatewaySeed }).catch(error =>
      logger.warn("Failed to seed default Tessro identity:", error),
    )
  }
}

/**
 * Gives an agent its identity, so that an older gateway doesn't begin with a chat about it. Keeps what the user has
 * written.
 */
export async function seedWorkspaceIdentity(
  folder: string,
  { createDir = false }: { createDir?: boolean } = {},
): Promise<void> {
  const dir = resolve(folder)
  if (createDir) await mkdir(dir, { recursive: true, mode: 0o700 })
  else if (!existsSync(dir)) return
  const isManaged = await isManagedFolder(dir)
  const isWritten = await writeIdentity(join(dir, "IDENTITY.md"), isManaged)
  const bootstrap = join(dir, "BOOTSTRAP.md")
  if (isManaged && existsSync(bootstrap)) await removeBootstrap(bootstrap, dir)
  else if (isWritten) logger.info(`Seeded default Tessro identity for workspace (${dir})`)
}

async function writeIdentity(path: string, mayReplace: boolean): Promise<boolean> {
  try {
    await writeFile(path, identity, { flag: "wx" })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error
  }
  if (!mayReplace || !(await leadsToText(path)) || !(await leadsToNamesake(path))) return false
  const text = await readFile(path, "utf8").catch(() => undefined)
  if (text === undefined || text === identity || !isReplaceable(text)) return false
  await writeFileAtomic(path, identity)
  return true
}

function isReplaceable(text: string): boolean {
  const lines = text.replaceAll("\r\n", "\n")
  return stockParts.every(part => lines.includes(part)) || /\btarvo\b/i.test(lines)
}

async function removeBootstrap(path: string, dir: string): Promise<void> {
  try {
    await rm(path)
    logger.info(`Removed chat-first bootstrap file from Tessro workspace (${dir})`)
  } catch (error) {
    logger.warn(`Failed to remove chat-first bootstrap file: ${path}`, error)
  }
}
