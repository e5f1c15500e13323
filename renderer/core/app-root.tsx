import { Suspense, useEffect, useLayoutEffect } from "react"
import { ToastArea } from "../ui/toast-area.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import { RenderErrorBoundary } from "./error-boundary.tsx"
import { changeLanguage } from "./i18n.ts"
import { UpdateToasts } from "./layout/update-toasts.tsx"
import { PageRoutes } from "./page-routes.tsx"
import { reloadAfterFailedImport } from "./routes.tsx"
import { startPage } from "./startup.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { applyTheme } from "./theme.ts"

export function AppRoot() {
  const theme = useSettingsStore(settings => settings.theme)
  const language = useSettingsStore(settings => settings.language)
  useEffect(startPage, [])
  useLayoutEffect(() => applyTheme(theme), [theme])
  useLayoutEffect(() => {
    changeLanguage(language)
      .catch(reloadAfterFailedImport)
      .catch(error => console.error("The language could not be changed:", error))
  }, [language])

  return (
    <RenderErrorBoundary>
      <TooltipProvider>
        {/* Around all pages, so that the previous page stays until the next one has loaded. */}
        <Suspense>
          <PageRoutes />
        </Suspense>
        <UpdateToasts />
        <ToastArea theme={theme} />
      </TooltipProvider>
    </RenderErrorBoundary>
  )
}
