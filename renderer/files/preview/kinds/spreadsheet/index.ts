import { isSpreadsheetExtension } from "../../../file-types.ts"
import { lazyComponent } from "../../../lazy-load.tsx"
import { maxBinaryBytes } from "../../../size-limits.ts"
import { readBytes } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const spreadsheet = previewKind({
  accepts: ({ ext, mimeType }) => isSpreadsheetExtension(ext) || /spreadsheet|ms-excel/.test(mimeType),
  load: readBytes,
  limit: maxBinaryBytes,
  View: lazyComponent(() => import("./spreadsheet-preview.tsx")),
  failure: "filePreview.sheet.loadFailed",
})
