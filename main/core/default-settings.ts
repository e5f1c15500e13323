import type { AppSettings } from "../../common/app-settings.ts"
import { defaultGatewayPort } from "../../common/gateway-status.ts"
import { resolveUiLanguage } from "../../common/ui-language.ts"
import { detectSystemLanguage } from "./system-language.ts"

export const defaultWorkspacePath = "~/.brantlix/workspace"

export function defaultSettings(): Omit<AppSettings, "gatewayToken"> {
  return {
    theme: "system",
    language: resolveUiLanguage(detectSystemLanguage()),
    startMinimized: false,
    launchAtStartup: false,
    telemetryEnabled: true,
    chatRuntime: "acp",
    machineId: "",
    hasReportedInstall: false,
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
    skippedVersions: [],
    sidebarCollapsed: false,
    devModeUnlocked: false,
    chatWorkspacePath: defaultWorkspacePath,
    recentWorkspacePaths: [defaultWorkspacePath],
    workspaceLabels: {},
    selectedBundles: ["productivity", "developer"],
    enabledSkills: [],
    disabledSkills: [],
  }
}
