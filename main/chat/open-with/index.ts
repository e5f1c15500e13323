import { execFile, spawn } from "node:child_process"
import { join } from "node:path"
import { promisify } from "node:util"
import { nativeImage } from "#shell"
import { getResourcesDir } from "../../gateway/config/paths.ts"
import { associationOf, isPath, isPlainText, openFailure } from "./checks.ts"
import { createMacBackend } from "./macos.ts"
import type { FoundProgram, OpenWithBackend, OpenWithHandler, OpenWithService, System } from "./types.ts"
import { createWindowsBackend } from "./windows.ts"

export type { OpenWithService } from "./types.ts"

const run = promisify(execFile)

const thisSystem: System = {
  platform: process.platform,
  clock: Date.now,
  execFile: async (program, args, options) => String((await run(program, args, options)).stdout),
  spawn: (program, args, options) => spawn(program, args, { ...options, stdio: "pipe" }),
  /** Always empty: the desktop shell can't extract a program's icon from its file. Only needed on Windows. */
  loadIcon: async () => nativeImage.createEmpty(),
  resolveHelperPath: () => join(getResourcesDir(), "scripts", "attachment-open-with.ps1"),
}

/** Both wait for `shell/` to know their system. */
const backends: Record<string, (system: System) => OpenWithBackend> = {
  darwin: createMacBackend,
  win32: createWindowsBackend,
}

const cacheLifetimeMs = 5 * 60_000
const maxEntries = 128

/**
 * Lists the programs that can open a file, and opens it with one of them. This needs the helpers for macOS and Windows.
 * Elsewhere, a file only opens with its default program.
 */
export function createOpenWithService(given: Partial<System> = {}): OpenWithService {
  const system = { ...thisSystem, ...given }
  const { platform, clock } = system
  const backend = backends[platform]?.(system)
  const cache = new Map<string, { createdAt: number; programs: FoundProgram[] }>()

  async function programsFor(path: string): Promise<FoundProgram[]> {
    const now = clock()
    for (const [key, { createdAt }] of cache) if (now - createdAt >= cacheLifetimeMs) cache.delete(key)
    if (!backend || !isPath(path)) return []
    const key = associationOf(path, platform)
    const fresh = cache.get(key)
    if (fresh) return fresh.programs
    const programs = await backend.list(path)
    cache.set(key, { createdAt: now, programs })
    for (const oldest of cache.keys()) {
      if (cache.size <= maxEntries) break
      cache.delete(oldest)
    }
    return programs
  }

  return {
    platform: backend ? (platform as "darwin" | "win32") : "linux",

    list: async path => (await programsFor(path).catch(() => [])).map(asHandler),

    async open(path, handlerId, revalidate) {
      if (!isPath(path)) throw openFailure("invalid-path")
      if (!isPlainText(handlerId, 512)) throw openFailure("unknown-handler")
      if (!backend) throw openFailure("unsupported-platform")
      await backend.open(path, handlerId, async () => {
        const current = await revalidate()
        if (!isPath(current)) throw openFailure("invalid-path")
        if (associationOf(current, platform) !== associationOf(path, platform)) {
          throw openFailure("association-changed")
        }
        return current
      })
    },
  }
}

/** Leaves out native ids and paths, which the page doesn't get. */
const asHandler = ({ id, name, iconDataUrl, isDefault }: FoundProgram): OpenWithHandler => ({
  id,
  name,
  ...(iconDataUrl && { iconDataUrl }),
  isDefault,
})
