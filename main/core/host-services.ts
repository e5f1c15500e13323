import type { HostModuleName, HostService, HostServices } from "../../common/host-api.ts"
import { createChatParts } from "../chat/chat-parts.ts"
import { createChatHostService } from "../chat/chat-service.ts"
import { createFilesHostService } from "../chat/files/files-service.ts"
import { registerLegacyFileChannels } from "../chat/files/legacy-channels.ts"
import { createSessionsHostService } from "../chat/sessions/sessions-service.ts"
import { createGatewayHostService } from "../gateway/host/gateway-service.ts"
import { createDiagnosticsHostService } from "./host/diagnostics.ts"
import { createDialogHostService } from "./host/dialog.ts"
import { createLogsHostService } from "./host/logs.ts"
import { createSettingsHostService } from "./host/settings.ts"
import { createShellHostService } from "./host/shell.ts"
import { createWindowHostService } from "./host/window.ts"
import type { Parts } from "./startup/parts.ts"

/** Every host module of the main process, one line each, in the order in which they are made. */
const hostServices: { [M in HostModuleName]?: (parts: Parts) => Partial<HostService<M>> } = {
  shell: createShellHostService,
  dialog: createDialogHostService,
  window: createWindowHostService,
  settings: createSettingsHostService,
  gateway: createGatewayHostService,
  logs: createLogsHostService,
  diagnostics: createDiagnosticsHostService,
  chat: createChatHostService,
  files: createFilesHostService,
  sessions: createSessionsHostService,
}

export function registerHostServices(parts: Parts): void {
  parts.chat = createChatParts(parts.gatewayManager)
  const services = Object.entries(hostServices).map(([module, create]) => [module, create(parts)])
  parts.hostRegistry.registerCoreServices(Object.fromEntries(services) as HostServices)
  registerLegacyFileChannels()
}
