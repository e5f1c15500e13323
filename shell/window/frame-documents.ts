import { readFile } from "node:fs/promises"
import type { PageRequestHandler } from "./page-requests.ts"

/** Answers frames with the files that stand for their addresses. */
export const frameDocuments =
  (files: Record<string, string> = {}): PageRequestHandler =>
  async ({ url }) => {
    const file = files[url.href]
    if (file === undefined) return undefined
    return { headers: { "Content-Type": "text/html; charset=utf-8" }, body: await readFile(file) }
  }
