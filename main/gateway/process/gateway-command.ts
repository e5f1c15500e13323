import { existsSync } from "node:fs"
import type { UtilityProcess } from "../../../shell/types.ts"
import { getUvMirrorEnv } from "../../network/uv-mirrors.ts"
import {
  getBrantlixEntryScript,
  getBrantlixPackageDir,
  getResourceBinDir,
  resolvedPathVariables,
} from "../config/paths.ts"
import { prependPathEnv } from "../launch/path-env.ts"
import { findBundledNode, spawnNodeEntry } from "./node-entry.ts"

/**
 * Starts a command of the gateway's command line that runs to its end, with the shipped tools first on its search path.
 * For one that communicates over its standard streams, see `getCliForkOptions`.
 */
export async function startGatewayCommand(
  args: string[],
  variables: NodeJS.ProcessEnv = {},
): Promise<UtilityProcess> {
  const mirrors = await getUvMirrorEnv()
  const binDir = getResourceBinDir()
  const env = existsSync(binDir) ? prependPathEnv(process.env, binDir).env : process.env
  return spawnNodeEntry({
    entryScript: getBrantlixEntryScript(),
    args,
    cwd: getBrantlixPackageDir(),
    env: { ...env, ...mirrors, ...resolvedPathVariables(), BRANTLIX_NO_RESPAWN: "1", ...variables },
    nodeExecutable: findBundledNode(binDir),
  })
}
