import type { RendererExtension } from "./extension.ts"
import { rendererExtensions } from "./registry.ts"

/** Whoever builds on Tessro's page adds an object here. */
const extensions: readonly RendererExtension[] = []

/** Before the first render: their pages and entries are read while it draws. */
export function registerExtensions(): void {
  for (const extension of extensions) rendererExtensions.register(extension)
}

let registered: RendererExtension[] | undefined

/** Answers how it ends. */
export function startExtensions(): () => void {
  // In development React begins everything twice, and the first end has emptied the registry.
  if (registered && !rendererExtensions.getAll().length)
    for (const extension of registered) rendererExtensions.register(extension)
  registered = rendererExtensions.getAll()
  rendererExtensions.initializeAll()
  return () => rendererExtensions.teardownAll()
}
