import type { StagedAttachments } from "./types.ts"

export function createStagedAttachments(): StagedAttachments {
  const files = new Map<string, { canonicalPath: string; displayPath?: string }>()
  const folders = new Map<string, string>()
  return {
    register(stagingId, canonicalPath, displayPath) {
      if (stagingId && canonicalPath)
        files.set(stagingId, { canonicalPath, ...(displayPath && { displayPath }) })
    },
    get: stagingId => files.get(stagingId)?.canonicalPath ?? null,
    getDisplayPath: stagingId => files.get(stagingId)?.displayPath ?? null,
    registerFolder: (stagingId, path) => void folders.set(stagingId, path),
    getFolder: stagingId => folders.get(stagingId) ?? null,
  }
}
