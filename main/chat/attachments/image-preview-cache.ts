import { createHash } from "node:crypto"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { getBrantlixHome } from "../../gateway/config/paths.ts"

const version = 1
const isImage = (preview: unknown): preview is string =>
  typeof preview === "string" && preview.startsWith("data:image/")

function entryOf(sourcePath: string) {
  const sourcePathHash = createHash("sha256").update(sourcePath).digest("hex")
  return { sourcePathHash, path: join(getBrantlixHome(), "media", "previews", `${sourcePathHash}.json`) }
}

/** Stores the preview of an image, to be shown when the image itself is gone. */
export async function writeImagePreviewCache(sourcePath: string, preview: string | null): Promise<void> {
  if (!isImage(preview)) return
  const { sourcePathHash, path } = entryOf(sourcePath)
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, JSON.stringify({ version, sourcePathHash, preview }))
}

export async function readImagePreviewCache(sourcePath: string): Promise<string | null> {
  const { sourcePathHash, path } = entryOf(sourcePath)
  try {
    const entry = JSON.parse(await readFile(path, "utf8"))
    const isOurs = entry.version === version && entry.sourcePathHash === sourcePathHash
    return isOurs && isImage(entry.preview) ? entry.preview : null
  } catch {
    return null
  }
}
