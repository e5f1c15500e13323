import { isAbsolute } from "node:path"

/** Windows finds a command by its bare name only through a shell. */
export function needsWindowsShell(command: string, platform = process.platform): boolean {
  return platform === "win32" && !isAbsolute(command)
}

export function quoteWindowsPath(path: string, platform = process.platform): string {
  const needsQuotes =
    platform === "win32" && path.includes(" ") && !(path.startsWith('"') && path.endsWith('"'))
  return needsQuotes ? `"${path}"` : path
}

export function toForwardSlashes(path: string, platform = process.platform): string {
  return platform === "win32" ? path.replaceAll("\\", "/") : path
}

/** Has Node load a script before its own, beside the options that are there already. */
export function appendNodeRequire(nodeOptions: string | undefined, scriptPath: string): string {
  const quoted = toForwardSlashes(scriptPath).replace(/["\\]/g, "\\$&")
  return `${nodeOptions ?? ""} --require "${quoted}"`.trim()
}
