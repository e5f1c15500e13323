import { EventEmitter } from "node:events"
import type { ContextMenuCall } from "../page/messages.ts"
import type { InputEvent } from "../types.ts"
import type { OpenWindow } from "./open-windows.ts"

/** Input that neither the application nor the page has handled. The menu gets it. */
export const unhandledInput = new EventEmitter<{
  /** A key combination. */
  press: [input: InputEvent, window: OpenWindow]
  /** A click with the right button, or the key for it. */
  "context-menu": [call: ContextMenuCall, window: OpenWindow]
}>()
