import type { AgentsActions } from "./host/agents.ts"
import type { ApiKeyActions } from "./host/apiKey.ts"
import type { AppActions } from "./host/app.ts"
import type { BrantlixActions } from "./host/brantlix.ts"
import type { ChannelsActions } from "./host/channels.ts"
import type { ChatActions } from "./host/chat.ts"
import type { CronActions } from "./host/cron.ts"
import type { DiagnosticsActions } from "./host/diagnostics.ts"
import type { DialogActions } from "./host/dialog.ts"
import type { FilesActions } from "./host/files.ts"
import type { GatewayActions } from "./host/gateway.ts"
import type { KnowledgeActions } from "./host/knowledge.ts"
import type { LogsActions } from "./host/logs.ts"
import type { MediaActions } from "./host/media.ts"
import type { ProvidersActions } from "./host/providers.ts"
import type { SessionsActions } from "./host/sessions.ts"
import type { SettingsActions } from "./host/settings.ts"
import type { ShellActions } from "./host/shell.ts"
import type { SkillsActions } from "./host/skills.ts"
import type { UpdatesActions } from "./host/updates.ts"
import type { UsageActions } from "./host/usage.ts"
import type { UvActions } from "./host/uv.ts"
import type { WebBrowserActions } from "./host/webBrowser.ts"
import type { WindowActions } from "./host/window.ts"

/**
 * All requests that the page can send to the main process, besides those of older extensions (`legacyInvokeChannels`):
 * modules with their actions. The main process registers services of these types, and the page's client is derived from
 * them.
 */
export interface HostModules {
  app: AppActions
  brantlix: BrantlixActions
  shell: ShellActions
  webBrowser: WebBrowserActions
  dialog: DialogActions
  window: WindowActions
  updates: UpdatesActions
  uv: UvActions
  settings: SettingsActions
  gateway: GatewayActions
  logs: LogsActions
  channels: ChannelsActions
  agents: AgentsActions
  diagnostics: DiagnosticsActions
  providers: ProvidersActions
  apiKey: ApiKeyActions
  files: FilesActions
  knowledge: KnowledgeActions
  media: MediaActions
  sessions: SessionsActions
  chat: ChatActions
  cron: CronActions
  skills: SkillsActions
  usage: UsageActions
}

export type HostModuleName = keyof HostModules
export type HostActionName<M extends HostModuleName> = keyof HostModules[M] & string

type Action = (...payload: never[]) => unknown

/** An action's payload as a list of arguments, which is empty if the action takes none. */
export type HostParameters<
  M extends HostModuleName,
  A extends HostActionName<M>,
> = HostModules[M][A] extends Action ? Parameters<HostModules[M][A]> : never
export type HostPayload<M extends HostModuleName, A extends HostActionName<M>> = HostParameters<M, A>[0]

/** What an action's promise resolves with. */
export type HostResult<
  M extends HostModuleName,
  A extends HostActionName<M>,
> = HostModules[M][A] extends Action ? ReturnType<HostModules[M][A]> : never

/** A module as the main process implements it. Its actions may return promises. */
export type HostService<M extends HostModuleName> = {
  [A in HostActionName<M>]: HostModules[M][A] extends (...payload: infer P) => infer R
    ? (...payload: P) => R | Promise<R>
    : never
}

export type HostServices = { [M in HostModuleName]?: Partial<HostService<M>> }

export interface HostRequest {
  id: string
  module: string
  action: string
  payload?: unknown
}

export type HostErrorCode = "VALIDATION" | "UNSUPPORTED" | "INTERNAL"

export type HostResponse =
  | { id: string; ok: true; data?: unknown }
  | { id?: string; ok: false; error: { code: HostErrorCode; message: string } }
