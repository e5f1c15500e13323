import type { IpcMain, IpcMainEvent } from "../types.ts"

type Handler = (event: IpcMainEvent, ...args: never[]) => unknown

const handlers = new Map<string, Handler>()

export const ipcMain: IpcMain = {
  handle(channel, handler) {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for "${channel}"`)
    handlers.set(channel, handler)
  },
  removeHandler: channel => void handlers.delete(channel),
}

export async function handleRequest(channel: string, event: IpcMainEvent, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(channel)
  if (!handler) throw new Error(`No handler registered for "${channel}"`)
  return handler(event, ...(args as never[]))
}
