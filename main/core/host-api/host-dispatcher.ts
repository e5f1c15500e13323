import { ipcMain } from "#shell"
import type { HostErrorCode, HostRequest, HostResponse, HostServices } from "../../../common/host-api.ts"
import { hostInvokeChannel } from "../../../common/ipc-channels.ts"
import { messageOf, textOf } from "../text-of.ts"
import { HostApiRegistry } from "./host-registry.ts"

/** Returns a function that handles one request of the page. It never rejects: an error becomes a response, too. */
export function createHostDispatcher(source: HostApiRegistry | HostServices) {
  const registry = ensureHostRegistry(source)
  return (request: unknown) => dispatchHostRequest(registry, request)
}

/** Starts handling the page's requests. Those that arrive before `ready` resolves wait for it. */
export function registerHostInvokeHandler(registry: HostApiRegistry, ready: Promise<void>): void {
  const dispatch = createHostDispatcher(registry)
  ipcMain.handle(hostInvokeChannel, async (_event, request: unknown) => {
    await ready
    return dispatch(request)
  })
}

function ensureHostRegistry(source: HostApiRegistry | HostServices): HostApiRegistry {
  if (source instanceof HostApiRegistry) return source
  const registry = new HostApiRegistry()
  registry.registerCoreServices(source)
  return registry
}

async function dispatchHostRequest(registry: HostApiRegistry, request: unknown): Promise<HostResponse> {
  if (!isHostRequest(request)) return failure(idOf(request), "VALIDATION", "Invalid host request format")

  const { id, module, action, payload } = request
  const handler = registry.resolve(module, action)
  if (typeof handler !== "function") {
    return failure(id, "UNSUPPORTED", `Unsupported host request: ${module}.${action}`)
  }
  try {
    const data = await ("payload" in request ? handler(payload) : handler())
    return data === undefined ? { id, ok: true } : { id, ok: true, data }
  } catch (error) {
    return failure(id, "INTERNAL", messageOf(error))
  }
}

function isHostRequest(value: unknown): value is HostRequest {
  if (typeof value !== "object" || value === null) return false
  const { id, module, action } = value as Record<string, unknown>
  return [id, module, action].every(text => typeof text === "string" && text !== "")
}

function idOf(request: unknown): string | undefined {
  if (typeof request !== "object" || request === null) return undefined
  return textOf((request as { id?: unknown }).id ?? "")
}

function failure(id: string | undefined, code: HostErrorCode, message: string): HostResponse {
  return { ...(id !== undefined && { id }), ok: false, error: { code, message } }
}
