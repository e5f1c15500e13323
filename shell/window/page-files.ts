import { readFile } from "node:fs/promises"
import { basename, dirname, extname, join, resolve, sep } from "node:path"
import type { PageRequestHandler } from "./page-requests.ts"

const types: Record<string, string> = {
  ".css": "text/css",
  ".gif": "image/gif",
  ".html": "text/html",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mjs": "text/javascript",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
}

const notFound = { status: 404 }

/** Serves the page and what lies beside it. An address without a file ending is a place within the page. */
export function pageFiles(page: string): PageRequestHandler {
  const folder = resolve(dirname(page))
  return async ({ url, method }) => {
    if (method !== "GET") return notFound
    const wanted = decodeURIComponent(url.pathname)
    const path = extname(wanted) ? join(folder, wanted) : join(folder, basename(page))
    if (!path.startsWith(folder + sep) || path.includes("\0")) return notFound
    const type = types[extname(path).toLowerCase()] ?? "application/octet-stream"
    const charset = /^text|json|javascript|svg/.test(type) ? "; charset=utf-8" : ""
    try {
      return {
        headers: { "Content-Type": type + charset, "X-Content-Type-Options": "nosniff" },
        body: await readFile(path),
      }
    } catch {
      return notFound
    }
  }
}
