import { lazyComponent } from "../../../lazy-load.tsx"
import type { PreviewFile } from "../../../preview-file.ts"
import { maxBinaryBytes } from "../../../size-limits.ts"
import { type Loaded, readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const image = previewKind({
  accepts: ({ contentType }) => contentType === "snapshot",
  load: readImage,
  limit: maxBinaryBytes,
  View: lazyComponent(() => import("./image-preview.tsx")),
  failure: "filePreview.image.loadFailed",
})

async function readImage(file: PreviewFile): Promise<Loaded<Blob>> {
  const read = await readBytes(file)
  if (!read.ok) return read
  return {
    ...read,
    content: new Blob([new Uint8Array(read.content)], { type: read.mimeType || "image/png" }),
  }
}
