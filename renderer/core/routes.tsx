import { type ComponentType, lazy } from "react"
import { matchPath } from "react-router"
import { rendererExtensions } from "../extensions/registry.ts"
import { pages } from "../pages/index.ts"
import type { Page } from "../pages/page.ts"

export interface PageRoute extends Page {
  page: ComponentType
}

const toRoute = (page: Page): PageRoute => ({
  ...page,
  page: lazy(async () => ({ default: await page.load().catch(beginAnew) })),
})

/** A newer version was built while this one ran, and its files are gone: the new one takes over. */
export function beginAnew(error: unknown): Promise<never> {
  // Right after the start it is another fault, and beginning anew would have no end.
  if (performance.now() < 10_000) throw error
  location.reload()
  return new Promise(() => {})
}

const builtIn = pages.map(toRoute)

/** With the pages that extensions bring. */
export const allRoutes = (): PageRoute[] => [
  ...builtIn,
  ...rendererExtensions
    .getExtraRoutes()
    .map(({ path, component }) => ({ path, page: component, load: async () => component })),
]

export const findRoute = (path: string) => allRoutes().find(route => matchPath(route.path, path))

/** Only before the first render: React leaves the place of a page that comes late empty for 0.3 s. */
export async function loadFirstPage(path: string): Promise<void> {
  const route = findRoute(path)
  if (route) route.page = await route.load()
}
