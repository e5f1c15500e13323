import { win32 } from "node:path"

/** Windows takes paths of more than 260 characters only in this form; a plug-in's dependencies lie deep. */
export function toLongPath(path: string, platform = process.platform): string {
  if (platform !== "win32" || !path || path.startsWith("\\\\?\\")) return path
  const windowsPath = path.replaceAll("/", "\\")
  if (windowsPath.startsWith("\\\\")) return `\\\\?\\UNC\\${windowsPath.slice(2)}`
  return win32.isAbsolute(windowsPath) ? `\\\\?\\${windowsPath}` : windowsPath
}
