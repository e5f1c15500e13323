import type { HostModuleName, HostService, HostServices } from "../../common/host-api.ts"
import { createLogsHostService } from "./host/logs.ts"
import { createSettingsHostService } from "./host/settings.ts"
import type { Parts } from "./startup/parts.ts"

/** Every host module of the main process, one line each, in the order in which they are made. */
const hostServices: { [M in HostModuleName]?: (parts: Parts) => HostService<M> } = {
  settings: createSettingsHostService,
  logs: createLogsHostService,
}

export function registerHostServices(parts: Parts): void {
  const services = Object.entries(hostServices).map(([module, create]) => [module, create(parts)])
  parts.hostRegistry.registerCoreServices(Object.fromEntries(services) as HostServices)
}
