import { copyFile, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { app, dialog } from "#shell"
import type { SaveImageRequest, SaveImageResult } from "../../../common/host/media.ts"
import { sanitizeDisplayName } from "../../chat/attachments/display-name.ts"
import { proxyAwareFetch } from "../../network/proxy-aware-fetch.ts"
import { replaceFile, systemReason } from "./replace-file.ts"

/**
 * Asks the user for a path, and saves a copy of the image there. The Legacy chat saves videos and sounds in the same
 * way.
 */
export async function saveImage(payload: SaveImageRequest): Promise<SaveImageResult> {
  const { filePath, base64, url } = payload
  const savedPath = await askForPath(payload)
  if (!savedPath) return { success: false }
  const done = { success: true, savedPath } as const
  const failed = (error: string) => ({ success: false, error }) as const

  if (filePath) {
    const problem = await copyTo(savedPath, filePath)
    return problem ? failed(problem) : done
  }
  if (base64) {
    await writeTo(savedPath, Buffer.from(base64, "base64"))
    return done
  }
  if (!url) return failed("No image data provided")
  const response = await proxyAwareFetch(url)
  if (!response.ok) return failed(`Download failed: HTTP ${response.status}`)
  await writeTo(savedPath, Buffer.from(await response.arrayBuffer()))
  return done
}

async function askForPath({ mimeType, defaultFileName }: SaveImageRequest): Promise<string | undefined> {
  // The name can come from a text in the chat, and must not lead to another folder.
  const fileName = sanitizeDisplayName(defaultFileName, "image.png")
  const extension = fileName.includes(".") ? fileName.split(".").at(-1)! : mimeType?.split("/")[1] || "png"
  const { canceled, filePath } = await dialog.showSaveDialog({
    defaultPath: join(app.getPath("home"), "Downloads", fileName),
    filters: [
      { name: "Images", extensions: [...new Set([extension, "png", "jpg", "jpeg", "webp", "gif"])] },
      { name: "All Files", extensions: ["*"] },
    ],
  })
  return canceled ? undefined : filePath
}

/** Returns an error message for the user, or undefined on success. */
async function copyTo(path: string, source: string): Promise<string | undefined> {
  try {
    // Copying a pipe would never end.
    if (!(await stat(source)).isFile()) return "Source file not found"
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT"
    return isMissing ? "Source file not found" : systemReason(error)
  }
  try {
    await replaceFile(path, temporary => copyFile(source, temporary))
  } catch (error) {
    return systemReason(error)
  }
}

async function writeTo(path: string, bytes: Buffer): Promise<void> {
  try {
    await replaceFile(path, temporary => writeFile(temporary, bytes))
  } catch (error) {
    throw new Error(systemReason(error))
  }
}
