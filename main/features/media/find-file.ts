import { existsSync } from "node:fs"
import { isAbsolute, resolve } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { isDriveResponsive } from "../../core/files/network-drives.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { getBrantlixHome } from "../../gateway/config/paths.ts"

/**
 * Returns the full path of a file. A relative path is looked for in all workspaces, and the first one that has the file
 * counts. If none has it, returns the path in the first workspace.
 */
export async function findFile(path: string): Promise<string | undefined> {
  const expanded = expandTildePath(path)
  if (isAbsolute(expanded) || /^[a-z]:[/\\]/i.test(expanded)) return expanded
  const candidates = (await workspaces()).flatMap(workspace => {
    const candidate = resolve(workspace, path)
    return isPathInside(candidate, workspace) ? candidate : []
  })
  for (const candidate of candidates)
    if ((await isDriveResponsive(candidate)) && existsSync(candidate)) return candidate
  return candidates[0]
}

/** Returns the workspaces of all agents, and the gateway's default one. */
async function workspaces(): Promise<string[]> {
  const { agents } = await readGatewayConfig()
  const { defaults, list } = isPlainObject(agents) ? agents : {}
  const configured = [defaults, ...(Array.isArray(list) ? list : [])].flatMap(agent => {
    const workspace = isPlainObject(agent) && agent.workspace
    return typeof workspace === "string" && workspace
      ? resolve(getBrantlixHome(), expandTildePath(workspace))
      : []
  })
  return [...configured, resolve(getBrantlixHome(), "workspace")]
}
