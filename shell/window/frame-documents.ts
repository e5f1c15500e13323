import { readFile } from "node:fs/promises"
import type { PageRequestHandler } from "./page-requests.ts"

/** Returns a handler that answers frames with the files for their URLs. */
export const frameDocuments =
  (files: Record<string, string> = {}): PageRequestHandler =>
  async ({ url }) => {
    const file = files[url.href]
    if (file === undefined) return undefined
    return { headers: { "Content-Type": "text/html; charset=utf-8" }, body: await readFile(file) }
  }
