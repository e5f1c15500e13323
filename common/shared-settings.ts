import type { AppSettings } from "./app-settings.ts"
import { defaultGatewayPort } from "./gateway-status.ts"

/** The settings that the page knows too. The others, such as the gateway's token, stay in the main process. */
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

/** The agent's own workspace, kept with its tilde. */
export const defaultWorkspacePath = "~/.brantlix/workspace"

/** What holds until the user chooses. Each process finds out the system's language in its own way. */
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
