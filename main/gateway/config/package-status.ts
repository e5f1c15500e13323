import { existsSync } from "node:fs"
import { join } from "node:path"
import type { GatewayPackageStatus } from "../../../common/host/brantlix.ts"
import { compareGatewayVersions, readGatewayPackageVersion } from "./package-version.ts"
import { getBrantlixEntryScript, getBrantlixPackageDir } from "./paths.ts"

const versionBaseline = "2026.5.20"

export function getBrantlixPackageStatus(): GatewayPackageStatus {
  const dir = getBrantlixPackageDir()
  const entryPath = getBrantlixEntryScript()
  return {
    packageExists: existsSync(join(dir, "package.json")),
    isBuilt: existsSync(join(dir, "dist")),
    entryExists: existsSync(entryPath),
    entryPath,
    dir,
    version: readGatewayPackageVersion(),
  }
}

/** Whether the gateway's package has at least the baseline version. False if its version can't be read. */
export function gatewayMeetsVersionBaseline(): boolean {
  const version = readGatewayPackageVersion()
  return version !== undefined && compareGatewayVersions(version, versionBaseline) >= 0
}
