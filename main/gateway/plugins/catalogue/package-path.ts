import { getBundledExtensionDirs } from "../../config/paths.ts"

const insidePackage =
  /\/node_modules(?:\/\.pnpm\/[^/]+\/node_modules)?\/brantlix\/(?:dist\/)?extensions(?:\/|$)/

const normalized = (path: string) => path.replaceAll("\\", "/").replace(/\/+$/, "")

/** Whether a path leads to plug-ins that the gateway's package carries, in this copy of it or another. */
export function isGatewayPackagePluginPath(path: string): boolean {
  const wanted = normalized(path)
  const isOurs = getBundledExtensionDirs()
    .map(normalized)
    .some(folder => `${wanted}/`.startsWith(`${folder}/`))
  return isOurs || insidePackage.test(wanted)
}
