import { compareGatewayVersions, readGatewayPackageVersion } from "../config/package-version.ts"

const firstWithProtocol4 = "2026.5.20"

/** Reads the package's version at every connect, so that an upgraded gateway is noticed at the next one. */
export function chooseProtocolVersion(version = readGatewayPackageVersion()): 3 | 4 {
  return version && compareGatewayVersions(version, firstWithProtocol4) < 0 ? 3 : 4
}
