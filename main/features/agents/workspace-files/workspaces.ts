import { readdir, realpath, stat } from "node:fs/promises"
import { basename, dirname, isAbsolute, join, relative, resolve } from "node:path"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { isDriveResponsive } from "../../../core/files/network-drives.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { readGatewayConfigRaw } from "../../../gateway/config/gateway-config.ts"
import { valueAt } from "../../../gateway/config/object-path.ts"
import { expandHomePath, getBrantlixHome } from "../../../gateway/config/paths.ts"
import { mainAgentId, storedAgentEntries, workspaceOf } from "../agent-entries.ts"

export interface Workspace {
  dir: string
  /**
   * Set for the default workspaces. They are created if missing, and the files that the gateway writes there are waited
   * for.
   */
  waitForGatewaySeed: boolean
}

/** Returns the folders in which the agents work, without duplicates. */
export async function listWorkspaces(): Promise<Workspace[]> {
  const config = await readGatewayConfigRaw()
  const common = trimmedText(valueAt(config, "agents.defaults.workspace"))
  const found = new Map<string, boolean>()
  const add = (path: string | undefined, waits: boolean) => {
    if (!path) return
    const dir = resolve(expandHomePath(path))
    found.set(dir, waits || found.get(dir) === true)
  }
  add(common, true)
  for (const entry of storedAgentEntries(config)) {
    add(workspaceOf(entry, config), entry.default === true || (entry.id === mainAgentId && !common))
  }
  if (!found.size) add(join(getBrantlixHome(), "workspace"), true)
  // A folder on a network drive that doesn't respond gets its files at a later start.
  const workspaces = Array.from(found, async ([dir, waitForGatewaySeed]) =>
    (await isResponsive(dir)) ? { dir, waitForGatewaySeed } : [],
  )
  return (await Promise.all(workspaces)).flat()
}

/** Whether the texts in a workspace can be read without hanging. Some can be links to a network drive. */
async function isResponsive(dir: string): Promise<boolean> {
  if (!(await isDriveResponsive(dir))) return false
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => [])
  const links = entries.filter(entry => entry.isSymbolicLink() && entry.name.endsWith(".md"))
  const answers = await Promise.all(links.map(({ name }) => isDriveResponsive(join(dir, name))))
  return !answers.includes(false)
}

/**
 * Whether a workspace lies in the gateway's folder. Any other one can be a project of the user's, whose files must not
 * be removed.
 */
export async function isManagedFolder(dir: string): Promise<boolean> {
  try {
    return isPathInside(await realpath(dir), await realpath(getBrantlixHome()))
  } catch {
    return false
  }
}

/**
 * Whether a file has the same name with all links followed. If not, somebody else's workspace may have a link to a text
 * that the user has written for something else. People also call it `identity.md`, and yadm `IDENTITY.md##default`.
 */
export const leadsToNamesake = async (path: string) =>
  basename(await realpath(path))
    .toLowerCase()
    .startsWith(basename(path).toLowerCase())

/** Bytes. Reading gigabytes would end the application. */
const maxTextSize = 20 * 1024 * 1024

/**
 * Whether a text such as `AGENTS.md` exists, and is one with all links followed. In a workspace that somebody else has
 * made, it can be a pipe, whose reading never ends, or a link to `~/.bashrc` or a private key. The gateway has the same
 * rule: see `gateway/tools/untrusted-text.ts`.
 */
export async function leadsToText(path: string): Promise<boolean> {
  try {
    const target = await realpath(path)
    const isText = /(\.mdc?|\.markdown|rules)(##[^/]*)?$/i.test(target) && !dirname(target).endsWith(".d")
    const place = relative(await realpath(dirname(path)), target)
    const isBelow = !isAbsolute(place) && !/(^|[\\/])\./.test(place)
    const info = await stat(target)
    return (isText || isBelow) && info.isFile() && info.size <= maxTextSize
  } catch {
    return false
  }
}
