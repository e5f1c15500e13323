import { isPdfExtension } from "../../../file-types.ts"
import { lazyComponent } from "../../../lazy-load.tsx"
import { maxBinaryBytes } from "../../../size-limits.ts"
import { readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const pdf = previewKind({
  accepts: ({ ext, mimeType }) => isPdfExtension(ext) || mimeType === "application/pdf",
  load: readBytes,
  limit: maxBinaryBytes,
  View: lazyComponent(() => import("./pdf-preview.tsx")),
  failure: "filePreview.pdf.loadFailed",
})
