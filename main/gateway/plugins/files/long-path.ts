import { win32 } from "node:path"

/**
 * Windows only accepts paths of more than 260 characters in this form, and a plug-in's dependencies are deeply nested.
 */
export function toLongPath(path: string, platform = process.platform): string {
  if (platform !== "win32" || !path || path.startsWith("\\\\?\\")) return path
  const windowsPath = path.replaceAll("/", "\\")
  if (windowsPath.startsWith("\\\\")) return `\\\\?\\UNC\\${windowsPath.slice(2)}`
  return win32.isAbsolute(windowsPath) ? `\\\\?\\${windowsPath}` : windowsPath
}
