import { logger } from "../../core/logger.ts"
import { builtinExtensionIds, makeBuiltinExtension } from "./builtin.ts"
import type { ExtensionContext } from "./extension.ts"
import { loadExtensionModule } from "./load-module.ts"
import { readExtensionIds } from "./manifest.ts"
import type { ExtensionRegistry } from "./registry.ts"
import { waitWithTimeout } from "./wait-with-timeout.ts"

/**
 * Registers what the manifest names, and all built-in extensions when it names none. Answers nothing when no code had
 * to be loaded for it: then everything is registered already.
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
