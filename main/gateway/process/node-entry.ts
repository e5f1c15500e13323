import { existsSync } from "node:fs"
import { join } from "node:path"
import { utilityProcess } from "#shell"
import type { GatewayChild, NodeEntryRequest } from "../launch/types.ts"
import { endWithApplication } from "./live-children.ts"

export function spawnNodeEntry(request: NodeEntryRequest): GatewayChild {
  const { entryScript, args, cwd, env, nodeExecutable, serviceName } = request
  const child = utilityProcess.fork(entryScript, args, {
    cwd,
    env,
    serviceName,
    execPath: nodeExecutable ?? undefined,
    stdio: "pipe",
  })
  endWithApplication(child)
  return child
}

export function findBundledNode(directory: string, platform = process.platform): string | null {
  const path = join(directory, platform === "win32" ? "node.exe" : "node")
  return existsSync(path) ? path : null
}
