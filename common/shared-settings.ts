import type { AppSettings } from "./app-settings.ts"
import { defaultGatewayPort } from "./gateway-status.ts"

/** The settings of which the page keeps a copy. It ignores the others, such as the gateway token. */
export type SharedSettings = Omit<
  AppSettings,
  | "machineId"
  | "hasReportedInstall"
  | "gatewayToken"
  | "skippedVersions"
  | "selectedBundles"
  | "enabledSkills"
  | "disabledSkills"
>

/** The gateway's default workspace, stored with its tilde. */
export const defaultWorkspacePath = "~/.brantlix/workspace"

/** Returns the defaults. Each process determines the system's language in its own way. */
export const defaultSharedSettings = (language: AppSettings["language"]): SharedSettings => ({
  theme: "system",
  language,
  startMinimized: false,
  launchAtStartup: false,
  telemetryEnabled: true,
  chatRuntime: "acp",
  gatewayAutoStart: true,
  gatewayPort: defaultGatewayPort,
  proxyEnabled: false,
  proxyServer: "",
  proxyHttpServer: "",
  proxyHttpsServer: "",
  proxyAllServer: "",
  proxyBypassRules: "<local>;localhost;127.0.0.1;::1",
  updateChannel: "stable",
  autoCheckUpdate: true,
  autoDownloadUpdate: false,
  sidebarCollapsed: false,
  devModeUnlocked: false,
  chatWorkspacePath: defaultWorkspacePath,
  recentWorkspacePaths: [defaultWorkspacePath],
  workspaceLabels: {},
})
