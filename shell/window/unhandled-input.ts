import { EventEmitter } from "node:events"
import type { ContextMenuCall } from "../page/messages.ts"
import type { InputEvent } from "../types.ts"
import type { OpenWindow } from "./open-windows.ts"

/** What neither the application nor the page had a use for: the menu's turn. */
export const unusedInput = new EventEmitter<{
  /** A key combination. */
  press: [input: InputEvent, window: OpenWindow]
  /** A click with the right button, or the key for it. */
  "context-menu": [call: ContextMenuCall, window: OpenWindow]
}>()
