import { join, resolve } from "node:path"
import { app } from "#shell"
import { expandTildePath } from "../../core/files/expand-tilde.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { realPathOfLookalike } from "../../core/files/lookalike-path.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { getBrantlixHome, getBrantlixStateDir } from "../../gateway/config/paths.ts"

export type Intent = "read" | "write"

/** A checked path. Any path may be read, but only the application's own files may be written. */
export interface AdmittedPath {
  path: string
  readOnly: boolean
}

export const stagingRoot = () => join(getBrantlixStateDir(), "media", "outbound", "tarvo-staging")

export const writableRoots = () => [getBrantlixHome(), app.getPath("userData"), stagingRoot()]

/** For callers from before the host modules. */
export const legacyWritableRoots = () => [
  getBrantlixHome(),
  app.getPath("userData"),
  join(getBrantlixHome(), "media", "outbound"),
]

/** Returns a path's real path, and whether it may be written. Throws if it may not, but the caller wants to. */
export async function resolveSandboxedPath(
  path: string,
  intent: Intent,
  roots: readonly string[],
): Promise<AdmittedPath> {
  const named = expandTildePath(path)
  await requireResponsiveDrive(named)
  const canonical = await realPathOf(named)
  // One of our folders may itself be behind a symbolic link.
  const rootPaths = [...roots.map(root => resolve(root)), ...(await Promise.all(roots.map(realPathOf)))]
  const readOnly = !rootPaths.some(root => isPathInside(canonical, root))
  if (intent === "write" && readOnly) throw new Error("readOnlyRoot")
  return { path: canonical, readOnly }
}

/** Returns the path itself if nothing exists there. */
const realPathOf = (path: string) => realPathOfLookalike(resolve(path)).catch(() => resolve(path))
