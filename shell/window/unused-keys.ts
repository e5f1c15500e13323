import { EventEmitter } from "node:events"
import type { InputEvent } from "../types.ts"
import type { BrowserWindow } from "./browser-window.ts"

/** Key combinations that neither the application nor the page had a use for: the menu's turn. */
export const unusedKeys = new EventEmitter<{ press: [input: InputEvent, window: BrowserWindow] }>()
