import { isAbsolute } from "node:path"

/**
 * Whether a command needs a shell: Windows doesn't find a bare name without one. Nothing calls this yet, as the shell
 * doesn't support Windows.
 */
export function needsWindowsShell(command: string, platform = process.platform): boolean {
  return platform === "win32" && !isAbsolute(command)
}

/** Nothing calls this yet, as the shell doesn't support Windows. */
export function quoteWindowsPath(path: string, platform = process.platform): string {
  const needsQuotes =
    platform === "win32" && path.includes(" ") && !(path.startsWith('"') && path.endsWith('"'))
  return needsQuotes ? `"${path}"` : path
}

export function toForwardSlashes(path: string, platform = process.platform): string {
  return platform === "win32" ? path.replaceAll("\\", "/") : path
}

/** Returns the Node options with one more that makes Node load a script before its own. */
export function appendNodeRequire(nodeOptions: string | undefined, scriptPath: string): string {
  const quoted = toForwardSlashes(scriptPath).replace(/["\\]/g, "\\$&")
  return `${nodeOptions ?? ""} --require "${quoted}"`.trim()
}
