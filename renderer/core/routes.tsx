import { type ComponentType, lazy } from "react"
import { matchPath } from "react-router"

export interface PageRoute {
  /** "/settings/*" stands for everything below it too. */
  path: string
  page: ComponentType
  load?: () => Promise<ComponentType>
  /** Fills the window, without the sidebar. */
  outsideLayout?: true
  /** Leads to the start page until developer mode is on. */
  devModeOnly?: true
}

const page = (load: () => Promise<ComponentType>) => ({
  page: lazy(async () => ({ default: await load().catch(beginAnew) })),
  load,
})

/** A newer version was built while this one ran, and its files are gone: the new one shows the page. */
function beginAnew(error: unknown): Promise<never> {
  // Right after the start it is another fault, and beginning anew would have no end.
  if (performance.now() < 10_000) throw error
  location.reload()
  return new Promise(() => {})
}

/** Every page that there is. A page's entry in the sidebar and in the menus works as soon as its row is here. */
export const routes: readonly PageRoute[] = [
  { path: "/", ...page(async () => (await import("../chat-view/chat-page-switch.tsx")).ChatPageSwitch) },
  {
    path: "/settings/*",
    ...page(async () => (await import("./settings/settings-page.tsx")).SettingsPage),
  },
]

export const findRoute = (path: string, table = routes) => table.find(route => matchPath(route.path, path))

/** Only before the first render: React leaves the place of a page that comes late empty for 0.3 s. */
export async function loadFirstPage(path: string): Promise<void> {
  const route = findRoute(path)
  if (route?.load) route.page = await route.load()
}
