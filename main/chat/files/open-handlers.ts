import type { OpenHandlers } from "../../../common/host/files.ts"
import type { OpenWithService } from "../open-with/index.ts"

const maxHandlerIdLength = 512

export async function listOpenHandlers(openWith: OpenWithService, path: string): Promise<OpenHandlers> {
  const handlers = await openWith.list(path)
  return {
    ok: true,
    platform: openWith.platform,
    handlers: handlers.map(({ id: handlerId, ...handler }) => ({ handlerId, ...handler })),
  }
}

export function isHandlerId(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "" && value.length <= maxHandlerIdLength
}
