import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { beforeEach, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { changeProviderStore } from "../accounts/provider-store.ts"

/** Empties the folders of the application and the gateway before each test, and gives access to their files. */
export function providersHome() {
  const folder = mkdtempSync(join(tmpdir(), "tessro-providers-"))
  const state = join(folder, "state")
  app.setPath("userData", join(folder, "user-data"))
  beforeEach(() => {
    vi.stubEnv("BRANTLIX_STATE_DIR", state)
    rmSync(state, { recursive: true, force: true })
    mkdirSync(state)
    changeProviderStore(store => {
      Object.assign(store, { providerAccounts: {}, apiKeys: {}, providerSecrets: {} })
      Object.assign(store, { defaultProvider: null, defaultProviderAccountId: null })
    })
  })
  // biome-ignore lint/suspicious/noExplicitAny: a test looks into whatever stands there
  const read = (file: string): any => {
    const path = join(state, file)
    return existsSync(path) ? JSON.parse(readFileSync(path, "utf8")) : undefined
  }
  return {
    state,
    store: join(folder, "user-data", "tessro-providers.json"),
    read,
    write(file: string, content: object | string) {
      const path = join(state, file)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, typeof content === "string" ? content : JSON.stringify(content))
    },
    config: () => read("brantlix.json"),
    credentials: (agent = "main") => read(`agents/${agent}/agent/auth-profiles.json`),
    models: (agent = "main") => read(`agents/${agent}/agent/models.json`),
  }
}
