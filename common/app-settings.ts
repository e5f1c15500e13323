export type Theme = "light" | "dark" | "system"
export type UiLanguage = "en" | "zh" | "ja" | "ru"

/** All settings that the application stores. The page can access no other keys. */
export interface AppSettings {
  theme: Theme
  language: UiLanguage
  startMinimized: boolean
  launchAtStartup: boolean
  telemetryEnabled: boolean
  chatRuntime: "acp" | "legacy"
  machineId: string
  hasReportedInstall: boolean
  gatewayAutoStart: boolean
  gatewayPort: number
  gatewayToken: string
  proxyEnabled: boolean
  proxyServer: string
  proxyHttpServer: string
  proxyHttpsServer: string
  proxyAllServer: string
  proxyBypassRules: string
  /** Has no effect: the application's own version determines from which channel its updates come. */
  updateChannel: string
  autoCheckUpdate: boolean
  /** Has no effect: the user is always asked before a download. */
  autoDownloadUpdate: boolean
  skippedVersions: string[]
  sidebarCollapsed: boolean
  devModeUnlocked: boolean
  chatWorkspacePath: string
  recentWorkspacePaths: string[]
  workspaceLabels: Record<string, string>
  selectedBundles: string[]
  enabledSkills: string[]
  disabledSkills: string[]
}
