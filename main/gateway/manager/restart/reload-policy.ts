import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"

const modes = ["off", "reload", "restart", "hybrid"] as const

export interface ReloadPolicy {
  mode: (typeof modes)[number]
  debounceMs: number
}

export const defaultReloadPolicy: ReloadPolicy = { mode: "hybrid", debounceMs: 1200 }

const inner = (value: unknown, key: string) => (isPlainObject(value) ? value[key] : undefined)

export function parseReloadPolicy(config: unknown): ReloadPolicy {
  const reload = inner(inner(config, "gateway"), "reload")
  const debounce = inner(reload, "debounceMs")
  return {
    mode: modes.find(mode => mode === inner(reload, "mode")) ?? defaultReloadPolicy.mode,
    debounceMs:
      typeof debounce === "number" && Number.isFinite(debounce)
        ? Math.min(60_000, Math.max(0, Math.round(debounce)))
        : defaultReloadPolicy.debounceMs,
  }
}

/** Reads how the gateway wants to learn of changes to its configuration, always from the home folder. */
export async function readReloadPolicy(): Promise<ReloadPolicy> {
  try {
    return parseReloadPolicy(
      JSON.parse(await readFile(join(homedir(), ".brantlix", "brantlix.json"), "utf8")),
    )
  } catch {
    return defaultReloadPolicy
  }
}
