import { logger } from "../../core/logger.ts"
import { builtinExtensionIds, makeBuiltinExtension } from "./builtin.ts"
import type { ExtensionContext } from "./extension.ts"
import { loadExtensionModule } from "./load-module.ts"
import { readExtensionIds } from "./manifest.ts"
import type { ExtensionRegistry } from "./registry.ts"
import { waitWithTimeout } from "./wait-with-timeout.ts"

/**
 * Registers the extensions that the manifest names, or all built-in ones if it names none. In that case no code has to
 * be loaded: it returns undefined, and they are already registered.
 */
export function loadExtensionsFromManifest(
  registry: ExtensionRegistry,
  context: ExtensionContext,
): Promise<void> | undefined {
  const ids = readExtensionIds()
  if (ids.length) return registerListed(ids, registry, context)
  for (const id of builtinExtensionIds) {
    registry.register(makeBuiltinExtension(id, context)!)
    logger.debug(`[extensions] Auto-registered builtin extension "${id}"`)
  }
}

async function registerListed(
  ids: string[],
  registry: ExtensionRegistry,
  context: ExtensionContext,
): Promise<void> {
  const add = async (id: string) => {
    const extension = makeBuiltinExtension(id, context) ?? (await loadExtensionModule(id))
    if (extension) registry.register(extension)
  }
  for (const id of ids) await waitWithTimeout(add(id), `Loading "${id}"`)
}
