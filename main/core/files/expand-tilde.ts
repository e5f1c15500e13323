import { join, sep } from "node:path"
import { fileURLToPath, pathToFileURL } from "node:url"
import { app } from "#shell"

/** Replaces a leading "~" with the home folder, if it stands alone or before a separator. */
export function expandTildePath(path: string): string {
  if (path === "~") return app.getPath("home")
  const hasHome = path[0] === "~" && ["/", "\\", sep].includes(path[1] ?? "")
  return hasHome ? join(app.getPath("home"), path.slice(2)) : path
}

/** Does the same in a "file:" URL, such as "file:///~/a.html". */
export function expandTildeUrl(url: string): string {
  const start = "file:///~/"
  return url.startsWith(start) ? pathToFileURL(expandTildePath(fileURLToPath(url).slice(1))).href : url
}
