import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { userDataFolder } from "../app/folders.ts"
import type { ProxyConfig } from "../types.ts"

interface PersistedState {
  /**
   * The page's last background colour. A new window has it from the start, so it doesn't flash white. Empty for a page
   * that follows the system's theme.
   */
  background: string
  zoomLevel: number
  /** Without its login. */
  proxy: ProxyConfig
}

const defaults: PersistedState = { background: "", zoomLevel: 0, proxy: { mode: "direct" } }

const file = () => join(userDataFolder(), "browser", "tessro-window.json")

export function readPersistedState(): PersistedState {
  try {
    const { background, zoomLevel, proxy } = JSON.parse(readFileSync(file(), "utf8"))
    return {
      background: /^rgb\([\d,]+\)$/.test(background) ? background : defaults.background,
      zoomLevel: Number.isFinite(zoomLevel) ? zoomLevel : defaults.zoomLevel,
      proxy: proxy?.mode === "fixed_servers" && typeof proxy.proxyRules === "string" ? proxy : defaults.proxy,
    }
  } catch {
    return defaults
  }
}

export function updatePersistedState(change: Partial<PersistedState>): void {
  try {
    // The folder is missing if the browser is a Snap, whose profile is elsewhere.
    mkdirSync(dirname(file()), { recursive: true, mode: 0o700 })
    writeFileSync(file(), JSON.stringify({ ...readPersistedState(), ...change }))
  } catch {
    // The next start uses the previous state or the defaults.
  }
}
