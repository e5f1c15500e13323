import { join, sep } from "node:path"
import { app } from "#shell"

/** Replaces a leading "~" with the home folder, if it stands alone or before a separator. */
export function expandTildePath(path: string): string {
  if (path === "~") return app.getPath("home")
  const hasHome = path[0] === "~" && ["/", "\\", sep].includes(path[1] ?? "")
  return hasHome ? join(app.getPath("home"), path.slice(2)) : path
}
