import { openFailure } from "./checks.ts"
import { runOptions } from "./helper.ts"
import { listOpenWithAppsScript } from "./macos-script.ts"
import { parseOpenWithHandlers } from "./programs.ts"
import type { OpenWithBackend, System } from "./types.ts"

export function createMacBackend({ execFile }: System): OpenWithBackend {
  const list = async (path: string, ...icons: "icons"[]) => {
    const args = ["-l", "JavaScript", "-e", listOpenWithAppsScript, "--", path, ...icons]
    return parseOpenWithHandlers(await execFile("/usr/bin/osascript", args, runOptions("darwin")), "darwin")
  }
  return {
    list: path => list(path, "icons"),

    async open(path, handlerId, currentPath) {
      const programs = await list(path).catch(() => [])
      const program = programs.find(({ id }) => id === handlerId)
      if (!program?.applicationPath) throw openFailure("unknown-handler")
      const args = ["-a", program.applicationPath, await currentPath()]
      await execFile("/usr/bin/open", args, runOptions("darwin")).catch(() => {
        throw openFailure("invoke-failed")
      })
    },
  }
}
