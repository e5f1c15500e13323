import type { AppSettings } from "../../../common/app-settings.ts"
import type { DoctorMode } from "../../../common/host/app.ts"
import type { CronJobInput } from "../../../common/host/cron.ts"
import type { TreeOptions } from "../../../common/host/files.ts"
import type { SettingsKey } from "../../../common/host/settings.ts"
import type { HostPayload } from "../../../common/host-api.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { invokeHost } from "./invoke-host.ts"
import { fieldMethods, methods, withoutUndefined } from "./methods.ts"

/**
 * All requests that the page can send to the main process: one group for each host module, one method for each action.
 * Most methods take the action's payload as it is, the others take its fields as arguments.
 */
export const hostApi = {
  app: {
    brantlixDoctor: async (mode: DoctorMode) => ({
      ...(await invokeHost("app", "brantlixDoctor", { mode })),
      mode,
    }),
  },

  brantlix: methods("brantlix", "status", "getSkillsDir", "getCliCommand"),

  shell: {
    ...fieldMethods("shell", "url", "openExternal"),
    ...fieldMethods("shell", "path", "showItemInFolder", "openPath"),
  },

  webBrowser: fieldMethods("webBrowser", "url", "navigate", "openExternal"),

  dialog: methods("dialog", "open", "message"),

  window: {
    ...fieldMethods("window", "sidebarCollapsed", "syncTrafficLightPosition"),
    ...methods("window", "minimize", "maximize", "close", "isMaximized"),
  },

  updates: {
    ...methods("updates", "status", "version", "check", "download", "install", "cancelAutoInstall"),
    ...fieldMethods("updates", "channel", "setChannel"),
    ...fieldMethods("updates", "enable", "setAutoDownload"),
  },

  uv: methods("uv", "installAll", "resetPython"),

  settings: {
    ...methods("settings", "getAll", "reset"),
    get: <K extends SettingsKey>(key: K) => invokeHost("settings", "get", { key }) as Promise<AppSettings[K]>,
    set: <K extends SettingsKey>(key: K, value: AppSettings[K]) =>
      invokeHost("settings", "set", { key, value }),
    ...fieldMethods("settings", "patch", "setMany"),
  },

  gateway: {
    ...methods("gateway", "status", "start", "stop"),
    restart: (reason?: string) =>
      reason ? invokeHost("gateway", "restart", { reason }) : invokeHost("gateway", "restart"),
    health: (probe = false) => invokeHost("gateway", "health", { probe }),
    controlUi: (view?: string) => invokeHost("gateway", "controlUi", withoutUndefined({ view })),
    rpc: (method: string, params?: unknown, timeoutMs?: number) =>
      invokeHost("gateway", "rpc", withoutUndefined({ method, params, timeoutMs })),
  },

  logs: {
    ...methods("logs", "dir", "listFiles"),
    recent: (tailLines = 100) => invokeHost("logs", "recent", { tailLines }),
    readFile: (path: string, tailLines?: number) =>
      invokeHost("logs", "readFile", withoutUndefined({ path, tailLines })),
  },

  channels: {
    ...methods("channels", "accounts", "targets", "configured", "saveConfig"),
    formValues: (channelType: string, accountId?: string) =>
      invokeHost("channels", "formValues", withoutUndefined({ channelType, accountId })),
    deleteConfig: (channelType: string, accountId?: string) =>
      invokeHost("channels", "deleteConfig", withoutUndefined({ channelType, accountId })),
    validateCredentials: (channelType: string, config: Record<string, unknown>) =>
      invokeHost("channels", "validateCredentials", { channelType, config }),
    saveBinding: (binding: HostPayload<"channels", "bindingSave">) =>
      invokeHost("channels", "bindingSave", binding),
    deleteBinding: (binding: HostPayload<"channels", "bindingDelete">) =>
      invokeHost("channels", "bindingDelete", binding),
    startLogin: (channelType: string, options?: object) =>
      invokeHost("channels", "startLogin", { channelType, ...options }),
    cancelLogin: (channelType: string, options?: object) =>
      invokeHost("channels", "cancelLogin", { channelType, ...options }),
  },

  agents: {
    ...methods("agents", "list", "create"),
    update: (id: string, fields: { name: string }) => invokeHost("agents", "update", { id, ...fields }),
    updateModel: (id: string, modelRef: string | null) =>
      invokeHost("agents", "updateModel", { id, modelRef }),
    ...fieldMethods("agents", "id", "delete"),
    assignChannel: (id: string, channelType: string) =>
      invokeHost("agents", "assignChannel", { id, channelType }),
    removeChannel: (id: string, channelType: string) =>
      invokeHost("agents", "removeChannel", { id, channelType }),
  },

  diagnostics: methods("diagnostics", "gatewaySnapshot", "acpTrace", "recordAcpTrace"),

  providers: {
    ...methods("providers", "accounts", "vendors", "accountKeyInfo", "getDefaultAccount", "createAccount"),
    ...methods("providers", "validateKey", "requestOAuth", "cancelOAuth", "submitOAuth"),
    ...fieldMethods("providers", "accountId", "getAccount", "getAccountApiKey", "hasAccountApiKey"),
    ...fieldMethods("providers", "accountId", "deleteAccount", "deleteAccountApiKey", "setDefaultAccount"),
    updateAccount: (accountId: string, updates: Partial<ProviderAccount>, apiKey?: string) =>
      invokeHost("providers", "updateAccount", withoutUndefined({ accountId, updates, apiKey })),
    ...methods("providers", "list", "getDefault", "save", "updateWithKey"),
    ...fieldMethods("providers", "providerId", "get", "hasApiKey", "getApiKey", "delete", "deleteApiKey"),
    ...fieldMethods("providers", "providerId", "setDefault", "clearAuthLockouts"),
    setApiKey: (providerId: string, apiKey: string) =>
      invokeHost("providers", "setApiKey", { providerId, apiKey }),
  },

  apiKey: {
    ...methods("apiKey", "publicAuth", "status", "validate", "acceptLogin"),
    ...methods("apiKey", "value", "proxy", "refreshCatalog", "clear"),
  },

  files: {
    ...methods("files", "stagePaths", "stageBuffer"),
    ...fieldMethods("files", "path", "readText", "stat", "listDir"),
    readBinary: (path: string, opts?: { maxBytes?: number }) =>
      invokeHost("files", "readBinary", withoutUndefined({ path, opts })),
    writeText: (path: string, content: string) => invokeHost("files", "writeText", { path, content }),
    listTree: (path: string, opts?: TreeOptions) =>
      invokeHost("files", "listTree", withoutUndefined({ path, opts })),
    ...methods("files", "resolveWorkspaceContext", "readWorkspaceText", "readWorkspaceBinary"),
    ...methods("files", "statWorkspaceFile", "listWorkspaceOpenHandlers", "openWorkspaceWith"),
    ...methods("files", "revealWorkspaceFile", "resolveAttachment", "readAttachmentText"),
    ...methods("files", "readAttachmentBinary", "openAttachment", "listAttachmentOpenHandlers"),
    ...methods("files", "openAttachmentWith", "revealAttachment"),
  },

  knowledge: {
    ...methods("knowledge", "vault", "tree", "write", "ingest"),
    ...fieldMethods("knowledge", "relPath", "read", "delete"),
    ...fieldMethods("knowledge", "query", "search"),
    ...fieldMethods("knowledge", "queries", "searchAll"),
  },

  media: {
    ...methods("media", "thumbnails", "saveImage", "imageGenerationSettings", "saveImageGenerationSettings"),
    ...methods("media", "imageGenerationProviders", "testImageGeneration"),
  },

  sessions: {
    delete: (id: string) => invokeHost("sessions", "delete", { id }),
    rename: (id: string, title: string) => invokeHost("sessions", "rename", { id, title }),
    ...methods("sessions", "summaries", "history", "turnTimings"),
  },

  chat: {
    ...methods("chat", "sendWithMedia", "loadAcpSession", "sendAcpPrompt", "cancelAcpSession"),
    ...methods("chat", "respondAcpPermission"),
  },

  cron: {
    ...methods("cron", "list", "create", "sessionHistory", "deliveryTargets"),
    update: (id: string, input: Partial<CronJobInput>) => invokeHost("cron", "update", { id, input }),
    ...fieldMethods("cron", "id", "delete", "trigger"),
    toggle: (id: string, enabled: boolean) => invokeHost("cron", "toggle", { id, enabled }),
  },

  skills: {
    ...methods("skills", "local", "configs", "allConfigs", "updateConfig", "status", "update", "quickAccess"),
    ...fieldMethods("skills", "skillKey", "getConfig"),
    ...fieldMethods("skills", "updates", "updateConfigs"),
    ...methods("skills", "fennoryCapability", "fennoryList", "fennorySearch", "fennoryInstall"),
    ...methods("skills", "fennoryUninstall", "fennoryOpenSkillReadme", "fennoryOpenSkillPath"),
    ...methods("skills", "applyPreinstalledUpdatesFromGitHub"),
  },

  usage: {
    recentTokenHistory: (limit?: number) =>
      invokeHost("usage", "recentTokenHistory", withoutUndefined({ limit })),
  },
} as const
