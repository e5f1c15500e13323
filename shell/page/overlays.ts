import type { DrawOverlay } from "./overlay.ts"

/** What the shell draws above the page, by name. */
export const overlays: Record<string, DrawOverlay> = {}
