import { join, sep } from "node:path"
import { app } from "#shell"

/** "~" alone or before a separator stands for the home folder. */
export function expandTildePath(path: string): string {
  if (path === "~") return app.getPath("home")
  const hasHome = path[0] === "~" && ["/", "\\", sep].includes(path[1] ?? "")
  return hasHome ? join(app.getPath("home"), path.slice(2)) : path
}
