import { Navigate, useLocation, useRoutes } from "react-router"
import { MainLayout } from "./layout/main-layout.tsx"
import { allRoutes, type PageRoute } from "./routes.tsx"
import { leadsToSetup } from "./setup-redirect.ts"
import { useSettingsStore } from "./stores/settings.ts"

/** Shows the page that the address names. */
export function PageRoutes() {
  const devMode = useSettingsStore(settings => settings.devModeUnlocked)
  const setupComplete = useSettingsStore(settings => settings.setupComplete)
  const { pathname } = useLocation()
  const toRoute = ({ path, page: Page, devModeOnly }: PageRoute) => ({
    path,
    element: devModeOnly && !devMode ? <Navigate to="/" replace /> : <Page />,
  })
  const routes = allRoutes()
  const page = useRoutes([
    ...routes.filter(route => route.outsideLayout).map(toRoute),
    { element: <MainLayout />, children: routes.filter(route => !route.outsideLayout).map(toRoute) },
  ])
  if (!leadsToSetup(pathname, setupComplete)) return page
  // Who has signed in doesn't go back there.
  if (pathname === "/api-key") return <Navigate to="/" replace />
  return <Navigate to="/setup" />
}
