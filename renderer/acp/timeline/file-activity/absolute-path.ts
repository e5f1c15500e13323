/** The operating system of the workspace, whose path rules apply. The page may run on another one. */
export type PathFamily = "windows" | "posix"

interface AbsolutePath {
  /** "/", a drive such as "C:", a share such as "\\server\share", or "\" for the current drive. */
  root: string
  segments: readonly string[]
}

export function detectPathFamily(path: string): PathFamily | undefined {
  if (/^(?:[a-z]:[\\/]|\\\\[^\\]|\/\/[^/])/i.test(path)) return "windows"
  return path.startsWith("/") ? "posix" : undefined
}

export function parseAbsolute(family: PathFamily, path: string): AbsolutePath | undefined {
  if (family === "posix") {
    return path.startsWith("/") ? { root: "/", segments: normalize(path.split("/")) } : undefined
  }
  const parts = path.replaceAll("/", "\\").split("\\")
  if (path.length > 1 && parts[0] === "" && parts[1] === "") {
    const [server, share, ...rest] = parts.filter(part => part !== "")
    return server && share ? { root: `\\\\${server}\\${share}`, segments: normalize(rest) } : undefined
  }
  if (parts.length < 2 || !/^(?:[a-z]:)?$/i.test(parts[0]!)) return undefined
  return { root: parts[0]!.toUpperCase() || "\\", segments: normalize(parts.slice(1)) }
}

/** Resolves a path against `base`, unless it is absolute. */
export function resolvePath(family: PathFamily, base: AbsolutePath, path: string): AbsolutePath {
  const relative = family === "windows" ? path.replaceAll("\\", "/") : path
  return (
    parseAbsolute(family, path) ?? {
      root: base.root,
      segments: normalize([...base.segments, ...relative.split("/")]),
    }
  )
}

export function formatPath(family: PathFamily, { root, segments }: AbsolutePath): string {
  const separator = family === "windows" ? "\\" : "/"
  return (root === separator ? root : root + separator) + segments.join(separator)
}

/** Returns the path's segments below the folder, or undefined if it lies outside. */
export function segmentsBelow(
  family: PathFamily,
  folder: AbsolutePath,
  path: AbsolutePath,
): readonly string[] | undefined {
  const isSame = (one: string, other: string | undefined) => isSameName(family, one, other ?? "")
  const isInside =
    isSame(folder.root, path.root) &&
    folder.segments.every((segment, index) => isSame(segment, path.segments[index]))
  return isInside ? path.segments.slice(folder.segments.length) : undefined
}

export const isSameName = (family: PathFamily, one: string, other: string) =>
  one === other || (family === "windows" && one.toLowerCase() === other.toLowerCase())

/** Resolves `.` and `..`, but never above the root. */
function normalize(segments: readonly string[]): string[] {
  const names: string[] = []
  for (const segment of segments) {
    if (segment === "..") names.pop()
    else if (segment !== "" && segment !== ".") names.push(segment)
  }
  return names
}
