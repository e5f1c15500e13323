import { type ComponentType, lazy } from "react"
import { matchPath } from "react-router"
import { rendererExtensions } from "../extensions/registry.ts"
import { pages } from "../pages/index.ts"
import type { PageDefinition } from "../pages/page-definition.ts"

export interface PageRoute extends PageDefinition {
  page: ComponentType
}

const toRoute = (page: PageDefinition): PageRoute => ({
  ...page,
  page: lazy(async () => ({ default: await page.load().catch(reloadAfterFailedImport) })),
})

/** Reloads the page after a failed import: a newer version was built while this one ran, and has replaced its files. */
export function reloadAfterFailedImport(error: unknown): Promise<never> {
  // Right after the start, the import must have failed for another reason, and reloading would never end.
  if (performance.now() < 10_000) throw error
  location.reload()
  return new Promise(() => {})
}

const builtIn = pages.map(toRoute)

/** Returns all pages, including those of extensions. */
export const allRoutes = (): PageRoute[] => [
  ...builtIn,
  ...rendererExtensions
    .getExtraRoutes()
    .map(({ path, component }) => ({ path, page: component, load: async () => component })),
]

export const findRoute = (path: string) => allRoutes().find(route => matchPath(route.path, path))

/** Loads the first page. Must finish before the first render, or React would leave the window empty for 0.3 s. */
export async function loadFirstPage(path: string): Promise<void> {
  const route = findRoute(path)
  if (route) route.page = await route.load()
}
