import { type ComponentType, lazy } from "react"
import { matchPath } from "react-router"

export interface PageRoute {
  /** "/settings/*" stands for everything below it too. */
  path: string
  page: ComponentType
  /** Fills the window, without the sidebar. */
  outsideLayout?: true
  /** Leads to the start page until developer mode is on. */
  devModeOnly?: true
}

const page = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }))

/** Every page that there is. A page's entry in the sidebar and in the menus works as soon as its row is here. */
export const routes: readonly PageRoute[] = [
  { path: "/", page: page(async () => (await import("../chat-view/chat-page-switch.tsx")).ChatPageSwitch) },
  {
    path: "/settings/*",
    page: page(async () => (await import("./settings/settings-page.tsx")).SettingsPage),
  },
]

export const findRoute = (path: string, table = routes) => table.find(route => matchPath(route.path, path))
