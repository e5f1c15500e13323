import type { AppSettings } from "../../../common/app-settings.ts"
import { defaultGatewayPort } from "../../../common/gateway-status.ts"
import { resolveUiLanguage } from "../../../common/ui-language.ts"
import { defaultWorkspacePath } from "../workspace.ts"

/** The settings that the page knows. The others, such as the gateway's token, stay in the main process. */
export interface RendererSettings
  extends Omit<
    AppSettings,
    | "machineId"
    | "hasReportedInstall"
    | "gatewayToken"
    | "skippedVersions"
    | "selectedBundles"
    | "enabledSkills"
    | "disabledSkills"
  > {
  /** Pixels. */
  sidebarWidth: number
  /** The first-run wizard was finished. */
  setupComplete: boolean
}

export const defaultRendererSettings: RendererSettings = {
  theme: "system",
  language: resolveUiLanguage(navigator.language),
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
  sidebarWidth: 280,
  devModeUnlocked: false,
  chatWorkspacePath: defaultWorkspacePath,
  recentWorkspacePaths: [defaultWorkspacePath],
  workspaceLabels: {},
  setupComplete: false,
}

export const clampSidebarWidth = (width: number) => Math.min(420, Math.max(220, Math.round(width)))

/** What of an object are settings of the page. */
export function ownFields(source: unknown): Partial<RendererSettings> {
  const values = (source ?? {}) as Record<string, unknown>
  const keys = Object.keys(defaultRendererSettings).filter(key => values[key] !== undefined)
  return Object.fromEntries(keys.map(key => [key, values[key]]))
}
