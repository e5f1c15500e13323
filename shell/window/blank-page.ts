import type { PageRequestHandler } from "./page-requests.ts"
import { readPersistedState } from "./persisted-state.ts"

/** Serves an empty page in the colour of the application's page, for what the shell draws itself. */
export function blankPage(title: string): PageRequestHandler {
  const escaped = title.replace(/[&<]/g, sign => `&#${sign.charCodeAt(0)};`)
  const body = `<!doctype html><title>${escaped}</title><meta name=color-scheme content="light dark">
    <body style="background: ${readPersistedState().background}">`
  return () => ({ headers: { "Content-Type": "text/html; charset=utf-8" }, body })
}
