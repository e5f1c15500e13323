import i18next from "i18next"
import { Suspense, useEffect, useLayoutEffect } from "react"
import { ToastArea } from "../ui/toast-area.tsx"
import { TooltipProvider } from "../ui/tooltip.tsx"
import { RenderErrorBoundary } from "./error-boundary.tsx"
import { UpdateToasts } from "./layout/update-toasts.tsx"
import { PageRoutes } from "./page-routes.tsx"
import { startPage } from "./startup.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { applyTheme } from "./theme.ts"

export function AppRoot() {
  const theme = useSettingsStore(settings => settings.theme)
  const language = useSettingsStore(settings => settings.language)
  useEffect(startPage, [])
  useLayoutEffect(() => applyTheme(theme), [theme])
  useLayoutEffect(() => {
    if (i18next.language !== language) i18next.changeLanguage(language).catch(console.error)
  }, [language])

  return (
    <RenderErrorBoundary>
      <TooltipProvider>
        {/* Around all of them: so the last page stays until the next one has loaded. */}
        <Suspense>
          <PageRoutes />
        </Suspense>
        <UpdateToasts />
        <ToastArea theme={theme} />
      </TooltipProvider>
    </RenderErrorBoundary>
  )
}
