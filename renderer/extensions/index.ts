import type { RendererExtension } from "./extension.ts"
import { rendererExtensions } from "./registry.ts"

/** To add an extension to Tessro's page, add its object here. */
const extensions: readonly RendererExtension[] = []

/** To be called before the first render, which already uses the extensions' pages and navigation entries. */
export function registerExtensions(): void {
  for (const extension of extensions) rendererExtensions.register(extension)
}

let registered: RendererExtension[] | undefined

/** Starts the extensions, and returns a function that ends them. */
export function startExtensions(): () => void {
  // In development, React's strict mode starts everything twice. The first teardown has emptied the registry.
  if (registered && !rendererExtensions.getAll().length)
    for (const extension of registered) rendererExtensions.register(extension)
  registered = rendererExtensions.getAll()
  rendererExtensions.initializeAll()
  return () => rendererExtensions.teardownAll()
}
