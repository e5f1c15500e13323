import { randomUUID } from "node:crypto"
import { type FileHandle, stat, statfs } from "node:fs/promises"
import { basename, extname } from "node:path"
import type { StagedAttachment } from "../../../common/file-refs.ts"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { getBrantlixStateDir } from "../../gateway/config/paths.ts"
import { openForReading } from "../files/open-for-reading.ts"
import { extensionOfType, fileTypeOf } from "../mime-types.ts"
import { findPossiblyMovedFile } from "./find-possibly-moved-file.ts"
import { imageBufferToDataUrl, imageFileToDataUrl } from "./image-preview.ts"
import { writeImagePreviewCache } from "./image-preview-cache.ts"
import { findManagedMediaRoots } from "./media-roots.ts"
import { readOriginalPath, storeOriginalPath } from "./original-paths.ts"
import { createStaging, type StagingHooks } from "./staging.ts"
import type { StagedAttachments } from "./types.ts"

type StagingActions = Pick<HostService<"files">, "stagePaths" | "stageBuffer">

/** Copies what the user attaches, so that it can still be sent if the original has changed or is gone. */
export function createStagingActions(attachments: StagedAttachments, hooks?: StagingHooks): StagingActions {
  const createStagedFile = createStaging(hooks)

  async function stagePath(path: string): Promise<StagedAttachment> {
    const id = randomUUID()
    const fileName = basename(path)
    // A file that was staged in an earlier run is staged again, from its copy.
    const source = await findPossiblyMovedFile(path, () => findManagedMediaRoots([getBrantlixStateDir()]))
    const found = await stat(source)
    if (found.isDirectory()) {
      attachments.registerFolder(id, path)
      const mimeType = "application/x-directory"
      return { id, fileName, mimeType, fileSize: 0, stagedPath: path, preview: null }
    }
    if (!found.isFile()) throw notAFile(path)

    const copy = await createStagedFile(id + extensionOf(path), staged => copyFile(source, staged))
    const mimeType = fileTypeOf(path)
    const preview = isImage(mimeType) ? await imageFileToDataUrl(copy.path, mimeType) : null
    await writeImagePreviewCache(copy.path, preview)
    const originalPath = (await readOriginalPath(source)) ?? path
    attachments.register(id, copy.path, originalPath)
    await storeOriginalPath(copy.path, originalPath)
    return { id, fileName, mimeType, fileSize: copy.size, stagedPath: copy.path, preview }
  }

  return {
    async stagePaths(payload: unknown) {
      const { filePaths } = isPlainObject(payload) ? payload : {}
      const staged: StagedAttachment[] = []
      for (const path of Array.isArray(filePaths) ? filePaths : []) {
        if (typeof path === "string") staged.push(await stagePath(path))
      }
      return staged
    },

    async stageBuffer(payload: unknown) {
      const { base64, fileName, mimeType: given } = isPlainObject(payload) ? payload : {}
      if (typeof base64 !== "string" || typeof fileName !== "string") {
        throw new Error("Invalid staged buffer payload")
      }
      const id = randomUUID()
      const givenType = typeof given === "string" ? given : ""
      const name = id + (extensionOf(fileName) || extensionOfType(givenType))
      const mimeType = givenType || fileTypeOf(name)
      const bytes = Buffer.from(base64, "base64")
      const preview = isImage(mimeType) ? await imageBufferToDataUrl(bytes, mimeType) : null
      const { path } = await createStagedFile(name, async staged => {
        await staged.writeFile(bytes)
        // Without this, a power failure could leave an empty file with the message, and what was pasted has no
        // original.
        await staged.sync()
      })
      await writeImagePreviewCache(path, preview)
      attachments.register(id, path)
      return { id, fileName, mimeType, fileSize: bytes.length, stagedPath: path, preview }
    },
  }
}

/** Bytes. A file name has 255 at most, and the id takes 36 of them. */
const maxExtensionBytes = 200

/**
 * Returns the file's extension, or "" if it is too long. A long title can have such an extension: in "1. All that was
 * said", everything after the number counts as one.
 */
function extensionOf(name: string): string {
  const extension = extname(name)
  return Buffer.byteLength(extension) > maxExtensionBytes ? "" : extension
}

const isImage = (mimeType: string) => mimeType.startsWith("image/")

const notAFile = (path: string) => new Error(`${path} is neither a file nor a folder`)

async function copyFile(path: string, staged: FileHandle): Promise<void> {
  const source = await openForReading(path)
  try {
    // Since the last check, a pipe may have taken the file's place, which never ends.
    const found = await source.stat()
    if (!found.isFile()) throw notAFile(path)
    // A copy that doesn't fit would fill the disk until it fails. A sparse file can have any size without taking space.
    // Some file systems report that nothing is free although something is.
    const disk = await statfs(getBrantlixStateDir())
    if (disk.bavail && found.size > disk.bavail * disk.bsize) throw new Error(`The disk is full: ${path}`)
    await staged.writeFile(source.createReadStream({ autoClose: false }))
  } finally {
    await source.close()
  }
}
