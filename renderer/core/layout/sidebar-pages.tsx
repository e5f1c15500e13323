import { useTranslation } from "react-i18next"
import { rendererExtensions } from "../../extensions/registry.ts"
import { pages } from "../../pages/index.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { SidebarNavItem } from "./sidebar-buttons.tsx"

/** An entry for each page, those of extensions last. */
export function SidebarPages({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("common")
  const devMode = useSettingsStore(settings => settings.devModeUnlocked)
  const hidden = rendererExtensions.getHiddenRoutes()
  const builtIn = pages.flatMap(({ path, sidebar, devModeOnly }) => {
    const to = path.replace("/*", "")
    const isShown = sidebar && (devMode || !devModeOnly) && !hidden.has(to)
    return isShown ? { ...sidebar, to, label: t(`sidebar.${sidebar.label}`) } : []
  })
  const extra = rendererExtensions.getExtraNavItems().map(({ labelI18nKey, label = "", ...entry }) => ({
    ...entry,
    label: labelI18nKey ? t(labelI18nKey as never) : label,
  }))
  return [...builtIn, ...extra].map(({ to, icon, testId, label }) => (
    <SidebarNavItem key={to} to={to} icon={icon} testId={testId} label={label} collapsed={collapsed} />
  ))
}
