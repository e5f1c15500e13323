import { Suspense } from "react"
import { Navigate, useRoutes } from "react-router"
import { MainLayout } from "./layout/main-layout.tsx"
import { type PageRoute, routes } from "./routes.tsx"
import { useSettingsStore } from "./stores/settings.ts"

/** Shows the page that the address names. */
export function PageRoutes() {
  const devMode = useSettingsStore(settings => settings.devModeUnlocked)
  const toRoute = ({ path, page: Page, devModeOnly }: PageRoute) => ({
    path,
    element:
      devModeOnly && !devMode ? (
        <Navigate to="/" replace />
      ) : (
        <Suspense>
          <Page />
        </Suspense>
      ),
  })
  return useRoutes([
    ...routes.filter(route => route.outsideLayout).map(toRoute),
    { element: <MainLayout />, children: routes.filter(route => !route.outsideLayout).map(toRoute) },
  ])
}
