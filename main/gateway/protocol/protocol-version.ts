import { readFileSync } from "node:fs"
import { join } from "node:path"
import { getBrantlixPackageRealDir } from "../config/paths.ts"
import { compareGatewayVersions } from "./gateway-version.ts"

const firstWithProtocol4 = "2026.5.20"

export function readGatewayPackageVersion(): string | undefined {
  try {
    const manifest = JSON.parse(readFileSync(join(getBrantlixPackageRealDir(), "package.json"), "utf8"))
    return typeof manifest.version === "string" ? manifest.version : undefined
  } catch {
    return undefined
  }
}

/** The package is read afresh at every connect, so an upgraded gateway is noticed at the next one. */
export function chooseProtocolVersion(version = readGatewayPackageVersion()): 3 | 4 {
  return version && compareGatewayVersions(version, firstWithProtocol4) < 0 ? 3 : 4
}
