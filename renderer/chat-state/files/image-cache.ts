/**
 * Caches attachments by absolute path, not only images. The cache is stored, so that images appear immediately after a
 * restart.
 */

import type { AttachedFile } from "../types.ts"

const storageKey = "tessro:image-cache"
const maxStored = 100

export const chatImageCache = new Map<string, AttachedFile>(readStoredFiles())

function readStoredFiles(): [string, AttachedFile][] {
  try {
    const entries: unknown = JSON.parse(window.localStorage.getItem(storageKey) ?? "[]")
    return Array.isArray(entries) ? entries.filter(isEntry) : []
  } catch {
    return []
  }
}

function isEntry(entry: unknown): entry is [string, AttachedFile] {
  return Array.isArray(entry) && typeof entry[0] === "string" && typeof entry[1]?.fileName === "string"
}

/**
 * Stores the newest files. Even few previews can exceed the storage's quota: the older half is then left out, until the
 * rest fits.
 */
export function saveImageCache(): void {
  let entries = [...chatImageCache].slice(-maxStored)
  while (entries.length > 0) {
    try {
      window.localStorage.setItem(storageKey, JSON.stringify(entries))
      return
    } catch {
      entries = entries.slice(Math.ceil(entries.length / 2))
    }
  }
}

export function cacheImage(path: string, file: AttachedFile): void {
  // Moves a known file to the end, since only the last ones are stored.
  chatImageCache.delete(path)
  chatImageCache.set(path, file)
}
