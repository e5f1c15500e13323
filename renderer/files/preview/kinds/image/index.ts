import { onDemand } from "../../../lazy-load.tsx"
import type { PreviewFile } from "../../../preview-file.ts"
import { bytesLimit } from "../../../size-limits.ts"
import { type Loaded, readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const picture = previewKind({
  takes: ({ contentType }) => contentType === "snapshot",
  load: readPicture,
  limit: bytesLimit,
  View: onDemand(() => import("./view.tsx")),
  failure: "filePreview.image.loadFailed",
})

async function readPicture(file: PreviewFile): Promise<Loaded<Blob>> {
  const read = await readBytes(file)
  if (!read.ok) return read
  return {
    ...read,
    content: new Blob([new Uint8Array(read.content)], { type: read.mimeType || "image/png" }),
  }
}
