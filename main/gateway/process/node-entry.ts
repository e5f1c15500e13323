import { existsSync } from "node:fs"
import { join } from "node:path"
import { utilityProcess } from "#shell"
import type { UtilityProcess } from "../../../shell/types.ts"
import { endWithApplication } from "./live-children.ts"

interface NodeEntryRequest {
  entryScript: string
  args: string[]
  cwd: string
  env: NodeJS.ProcessEnv
  nodeExecutable: string | null
  serviceName?: string
}

/** Runs one of the gateway's scripts in a process that ends with the application. */
export function spawnNodeEntry(request: NodeEntryRequest): UtilityProcess {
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
