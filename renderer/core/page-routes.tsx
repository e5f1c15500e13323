import { Navigate, useLocation, useRoutes } from "react-router"
import { MainLayout } from "./layout/main-layout.tsx"
import { allRoutes, type PageRoute } from "./routes.tsx"
import { redirectsToSetup } from "./setup-redirect.ts"
import { useSettingsStore } from "./stores/settings.ts"

/** Renders the page for the current path. */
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
  if (!redirectsToSetup(pathname, setupComplete)) return page
  // Signing in starts the setup again. The sign-in page is replaced in the browser's history, so that going back
  // doesn't lead there.
  if (pathname === "/api-key") return <Navigate to="/" replace />
  return <Navigate to="/setup" />
}
