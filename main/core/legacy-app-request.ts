import { app } from "#shell"
import type { SettingsKey } from "../../common/host/settings.ts"
import type { HostService } from "../../common/host-api.ts"
import type { RefreshableGateway } from "../providers/gateway-files/gateway-refresh.ts"
import { createLegacyProviderModule } from "../providers/older-api/app-request.ts"
import { createSettingsHostService } from "./host/settings.ts"
import { isPlainObject } from "./plain-object.ts"
import type { Parts } from "./startup/parts.ts"
import { messageOf } from "./text-of.ts"

type LegacyErrorCode = "VALIDATION" | "UNSUPPORTED" | "TIMEOUT" | "PERMISSION" | "GATEWAY" | "INTERNAL"

type LegacyAppReply =
  | { id: unknown; ok: true; data: unknown }
  | { id: unknown; ok: false; error: { code: LegacyErrorCode; message: string } }

type LegacyAction = (payload: unknown) => unknown

/** What pages of earlier versions may still ask for. A module that is not here answers "UNSUPPORTED". */
const legacyModules = (
  settings: HostService<"settings">,
  gateway: RefreshableGateway,
): Record<string, Record<string, LegacyAction>> => ({
  app: {
    version: () => app.getVersion(),
    name: () => app.getName(),
    platform: () => process.platform,
  },
  provider: createLegacyProviderModule(gateway),
  settings: {
    getAll: () => settings.getAll(),
    get: payload => settings.get(settingOf(payload, "get")),
    set: payload => settings.set(settingOf(payload, "set")),
    async setMany(patch = {}) {
      await settings.setMany({ patch: patch as object })
      return { success: true }
    },
    reset: () => settings.reset(),
  },
})

/** These pages send a list of arguments or an object. */
function settingOf(payload: unknown, action: string) {
  const { key, value } = Array.isArray(payload)
    ? { key: payload[0], value: payload[1] }
    : isPlainObject(payload)
      ? payload
      : {}
  if (!key) throw new Error(`Invalid settings.${action} payload`)
  return { key: key as SettingsKey, value }
}

const errorWords: [LegacyErrorCode, string[]][] = [
  ["TIMEOUT", ["timeout"]],
  ["PERMISSION", ["permission", "denied", "forbidden"]],
  ["GATEWAY", ["gateway"]],
  ["VALIDATION", ["invalid", "required"]],
]

function classifyLegacyError(error: unknown): LegacyErrorCode {
  const message = messageOf(error).toLowerCase()
  return errorWords.find(([, words]) => words.some(word => message.includes(word)))?.[0] ?? "INTERNAL"
}

export function createLegacyAppRequest(settings: HostService<"settings">, gateway: RefreshableGateway) {
  const modules = legacyModules(settings, gateway)

  function findAction(module: string, action: string): LegacyAction | undefined {
    const actions = Object.hasOwn(modules, module) ? modules[module]! : {}
    return Object.hasOwn(actions, action) ? actions[action] : undefined
  }

  return async (request: unknown): Promise<LegacyAppReply> => {
    const { id, module, action, payload } = isPlainObject(request) ? request : {}
    const failed = (code: LegacyErrorCode, message: string): LegacyAppReply => ({
      id,
      ok: false,
      error: { code, message },
    })
    if (typeof module !== "string" || typeof action !== "string") {
      return failed("VALIDATION", "Invalid app request format")
    }
    const run = findAction(module, action)
    if (!run) return failed("UNSUPPORTED", `APP_REQUEST_UNSUPPORTED:${module}.${action}`)
    try {
      return { id, ok: true, data: await run(payload) }
    } catch (error) {
      return failed(classifyLegacyError(error), messageOf(error))
    }
  }
}

export const legacyAppRequestFor = (parts: Parts) =>
  createLegacyAppRequest(createSettingsHostService(parts), parts.gatewayManager)
