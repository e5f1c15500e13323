import { app, ipcMain } from "#shell"
import { isPlainObject } from "./plain-object.ts"
import { messageOf } from "./text-of.ts"

type LegacyErrorCode = "VALIDATION" | "UNSUPPORTED" | "TIMEOUT" | "PERMISSION" | "GATEWAY" | "INTERNAL"

type LegacyAppReply =
  | { id: unknown; ok: true; data: unknown }
  | { id: unknown; ok: false; error: { code: LegacyErrorCode; message: string } }

type LegacyAction = (payload: unknown) => unknown

/** What pages of earlier versions may still ask for. A module that is not here answers "UNSUPPORTED". */
const modules: Record<string, Record<string, LegacyAction>> = {
  app: {
    version: () => app.getVersion(),
    name: () => app.getName(),
    platform: () => process.platform,
  },
}

const errorWords: [LegacyErrorCode, string[]][] = [
  ["TIMEOUT", ["timeout"]],
  ["PERMISSION", ["permission", "denied", "forbidden"]],
  ["GATEWAY", ["gateway"]],
  ["VALIDATION", ["invalid", "required"]],
]

export function classifyLegacyError(error: unknown): LegacyErrorCode {
  const message = messageOf(error).toLowerCase()
  return errorWords.find(([, words]) => words.some(word => message.includes(word)))?.[0] ?? "INTERNAL"
}

const findAction = (module: string, action: string): LegacyAction | undefined => {
  const actions = Object.hasOwn(modules, module) ? modules[module]! : {}
  return Object.hasOwn(actions, action) ? actions[action] : undefined
}

export async function answerLegacyAppRequest(request: unknown): Promise<LegacyAppReply> {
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

export function registerLegacyAppRequest(): void {
  ipcMain.handle("app:request", (_event, request: unknown) => answerLegacyAppRequest(request))
}
