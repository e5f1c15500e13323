import { EventEmitter } from "node:events"
import type { ContextMenuCall } from "../page/messages.ts"
import type { KeyInput } from "../types.ts"
import type { ShellWindow } from "./application-windows.ts"

/** Input that neither the main process nor the page has handled. The menu gets it. */
export const unhandledInput = new EventEmitter<{
  /** A shortcut, or Alt alone. */
  press: [input: KeyInput, window: ShellWindow]
  /** A click with the right button, or the key for it. */
  "context-menu": [call: ContextMenuCall, window: ShellWindow]
}>()
