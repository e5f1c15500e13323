import { openFailure } from "./checks.ts"
import { buildHelperEnvironment, runOptions } from "./helper.ts"
import { loadIconDataUrl } from "./icon.ts"
import { parseOpenWithHandlers } from "./programs.ts"
import type { OpenWithBackend, System } from "./types.ts"
import { openThroughHelper } from "./windows-exchange.ts"

export function createWindowsBackend({
  execFile,
  spawn,
  loadIcon,
  resolveHelperPath,
}: System): OpenWithBackend {
  const helperArguments = (...args: string[]) => [
    ...["-NoLogo", "-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File"],
    resolveHelperPath(),
    ...args,
  ]
  return {
    async list(path) {
      const output = await execFile("powershell.exe", helperArguments("list", path), runOptions("win32"))
      return Promise.all(
        parseOpenWithHandlers(output, "win32").map(async program => {
          const source = program.iconSourcePath ?? program.applicationPath
          const iconDataUrl = source && (await loadIconDataUrl(loadIcon, source))
          return iconDataUrl ? { ...program, iconDataUrl } : program
        }),
      )
    },

    async open(path, handlerId, currentPath) {
      if (!/^[\da-f]{64}$/.test(handlerId)) throw openFailure("unknown-handler")
      const start = () =>
        spawn("powershell.exe", helperArguments("prepare-open", path, handlerId), {
          env: buildHelperEnvironment("win32"),
          windowsHide: true,
        })
      await openThroughHelper(start, currentPath)
    },
  }
}
