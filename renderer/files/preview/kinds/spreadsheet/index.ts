import { isSpreadsheetExtension } from "../../../file-types.ts"
import { onDemand } from "../../../lazy-load.tsx"
import { bytesLimit } from "../../../size-limits.ts"
import { readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const spreadsheet = previewKind({
  takes: ({ ext, mimeType }) => isSpreadsheetExtension(ext) || /spreadsheet|ms-excel/.test(mimeType),
  load: readBytes,
  limit: bytesLimit,
  View: onDemand(() => import("./view.tsx")),
  failure: "filePreview.sheet.loadFailed",
})
