import { readFile } from "node:fs/promises"
import { basename, dirname, extname, join, resolve, sep } from "node:path"
import { contentType } from "./content-type.ts"
import type { PageRequestHandler } from "./page-requests.ts"

const notFound = { status: 404 }

/** Serves the page and the files beside it. A path without a file extension is a route within the page. */
export function pageFiles(page: string): PageRequestHandler {
  const folder = resolve(dirname(page))
  return async ({ url, method }) => {
    if (method !== "GET") return notFound
    const wanted = decodeURIComponent(url.pathname)
    const path = extname(wanted) ? join(folder, wanted) : join(folder, basename(page))
    if (!path.startsWith(folder + sep) || path.includes("\0")) return notFound
    try {
      const body = await readFile(path)
      return {
        headers: { "Content-Type": contentType(path, body), "X-Content-Type-Options": "nosniff" },
        body,
      }
    } catch {
      return notFound
    }
  }
}
