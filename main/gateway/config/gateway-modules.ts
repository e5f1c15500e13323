/*
 * Imports parts of the gateway's SDK at run time from the installed package, with types that are
 * known at compile time. Resolution starts at that package's folder, not at this module.
 */
import { createRequire } from "node:module"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { getBrantlixPackageDir } from "./paths.ts"

interface GatewayModules {
  discord: typeof import("brantlix/plugin-sdk/discord")
  "image-generation-core": typeof import("brantlix/plugin-sdk/image-generation-core")
  "image-generation-runtime": typeof import("brantlix/plugin-sdk/image-generation-runtime")
  "media-runtime": typeof import("brantlix/plugin-sdk/media-runtime")
  "media-store": typeof import("brantlix/plugin-sdk/media-store")
  "telegram-surface": typeof import("brantlix/plugin-sdk/telegram-surface")
}

/** Loads a part of the installed gateway package that works without a running gateway. */
export async function loadGatewayModule<Name extends keyof GatewayModules>(
  name: Name,
): Promise<GatewayModules[Name]> {
  const { resolve } = createRequire(join(getBrantlixPackageDir(), "package.json"))
  // `import()` takes an absolute Windows path such as "C:\x" for a URL with the scheme "c:", hence
  // the file URL.
  return import(pathToFileURL(resolve(`brantlix/plugin-sdk/${name}`)).href)
}
