import { app } from "#shell"
import type { SettingsKey } from "../../../common/host/settings.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { legacyTokenHistory } from "../../features/usage/token-history.ts"
import type { RefreshableGateway } from "../../providers/gateway-files/gateway-refresh.ts"
import { createLegacyProviderModule } from "../../providers/legacy-api/legacy-provider-module.ts"
import { messageOf } from "../text-of.ts"
import type { CallHost } from "./call-host.ts"

type LegacyErrorCode = "VALIDATION" | "UNSUPPORTED" | "TIMEOUT" | "PERMISSION" | "GATEWAY" | "INTERNAL"

type LegacyAppResponse =
  | { id: unknown; ok: true; data: unknown }
  | { id: unknown; ok: false; error: { code: LegacyErrorCode; message: string } }

type LegacyAction = (payload: unknown) => unknown

/** The modules of the channel "app:request". Requests for others fail with "UNSUPPORTED". */
const legacyModules = (
  callHost: CallHost,
  gateway: RefreshableGateway,
): Record<string, Record<string, LegacyAction>> => ({
  app: {
    version: () => app.getVersion(),
    name: () => app.getName(),
    platform: () => process.platform,
  },
  provider: createLegacyProviderModule(gateway),
  update: {
    status: () => callHost("updates", "status"),
    version: () => callHost("updates", "version"),
    check: () => callHost("updates", "check"),
    download: () => callHost("updates", "download"),
    install: () => callHost("updates", "install"),
    setChannel: payload => callHost("updates", "setChannel", { channel: channelOf(payload) }),
    setAutoDownload: payload => callHost("updates", "setAutoDownload", { enable: flagOf(payload) }),
    cancelAutoInstall: () => callHost("updates", "cancelAutoInstall"),
  },
  settings: {
    getAll: () => callHost("settings", "getAll"),
    get: payload => callHost("settings", "get", settingOf(payload, "get")),
    set: payload => callHost("settings", "set", settingOf(payload, "set")),
    async setMany(patch = {}) {
      await callHost("settings", "setMany", { patch: patch as object })
      return { success: true }
    },
    reset: () => callHost("settings", "reset"),
  },
  usage: { recentTokenHistory: legacyTokenHistory },
})

/** The payload is a list of arguments or an object. */
function settingOf(payload: unknown, action: string) {
  const { key, value } = Array.isArray(payload)
    ? { key: payload[0], value: payload[1] }
    : isPlainObject(payload)
      ? payload
      : {}
  if (!key) throw new Error(`Invalid settings.${action} payload`)
  return { key: key as SettingsKey, value }
}

function channelOf(payload: unknown): string {
  const channel = isPlainObject(payload) ? payload.channel : payload
  if (typeof channel === "string" && channel) return channel
  throw new Error("Invalid update.setChannel payload")
}

function flagOf(payload: unknown): boolean {
  const enable = isPlainObject(payload) ? payload.enable : payload
  if (typeof enable === "boolean") return enable
  throw new Error("Invalid update.setAutoDownload payload")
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

/** Returns a function that handles one request of the channel "app:request". It never rejects. */
export function createLegacyAppRequest(callHost: CallHost, gateway: RefreshableGateway) {
  const modules = legacyModules(callHost, gateway)

  function findAction(module: string, action: string): LegacyAction | undefined {
    const actions = Object.hasOwn(modules, module) ? modules[module]! : {}
    return Object.hasOwn(actions, action) ? actions[action] : undefined
  }

  return async (request: unknown): Promise<LegacyAppResponse> => {
    const { id, module, action, payload } = isPlainObject(request) ? request : {}
    const failed = (code: LegacyErrorCode, message: string): LegacyAppResponse => ({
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
