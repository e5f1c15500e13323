import { getBundledExtensionDirs } from "../../config/paths.ts"

/** Finds `/old/node_modules/brantlix/dist/extensions/groq`, but not `/old/node_modules/brantlix/extensions-of-mine`. */
const insidePackage =
  /\/node_modules(?:\/\.pnpm\/[^/]+\/node_modules)?\/brantlix\/(?:dist\/)?extensions(?:\/|$)/

const normalized = (path: string) => path.replaceAll("\\", "/").replace(/\/+$/, "")

/** Whether a path leads to plug-ins that ship with the gateway's package, in this copy of the package or another. */
export function isGatewayPackagePluginPath(path: string): boolean {
  const wanted = normalized(path)
  const isOurs = getBundledExtensionDirs()
    .map(normalized)
    .some(folder => `${wanted}/`.startsWith(`${folder}/`))
  return isOurs || insidePackage.test(wanted)
}
