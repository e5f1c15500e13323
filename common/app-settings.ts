export type Theme = "light" | "dark" | "system"
export type UiLanguage = "en" | "zh" | "ja" | "ru"

/**
 * The keys of the settings file. The page can access no others. It keeps new values of `sidebarCollapsed`,
 * `startMinimized` and `updateChannel` in its `localStorage` alone.
 */
export interface AppSettings {
  theme: Theme
  language: UiLanguage
  /** Has no effect. */
  startMinimized: boolean
  launchAtStartup: boolean
  telemetryEnabled: boolean
  chatRuntime: "acp" | "legacy"
  machineId: string
  hasReportedInstall: boolean
  gatewayAutoStart: boolean
  /** Only names origins that the gateway allows, and doesn't change the port on which it listens. */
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
  /** Has no effect. */
  skippedVersions: string[]
  sidebarCollapsed: boolean
  devModeUnlocked: boolean
  chatWorkspacePath: string
  recentWorkspacePaths: string[]
  workspaceLabels: Record<string, string>
  /** Has no effect, like the next two: the gateway's configuration says which skills are enabled. */
  selectedBundles: string[]
  enabledSkills: string[]
  disabledSkills: string[]
}
