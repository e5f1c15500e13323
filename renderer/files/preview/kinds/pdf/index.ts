import { isPdfExtension } from "../../../file-types.ts"
import { onDemand } from "../../../lazy-load.tsx"
import { bytesLimit } from "../../../size-limits.ts"
import { readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const pdf = previewKind({
  takes: ({ ext, mimeType }) => isPdfExtension(ext) || mimeType === "application/pdf",
  load: readBytes,
  limit: bytesLimit,
  View: onDemand(() => import("./view.tsx")),
  failure: "filePreview.pdf.loadFailed",
})
