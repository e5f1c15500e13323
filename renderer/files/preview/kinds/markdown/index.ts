import { isMarkdownExtension } from "../../../file-types.ts"
import { lazyComponent } from "../../../lazy-load.tsx"
import { maxTextBytes } from "../../../size-limits.ts"
import { readText } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const markdown = previewKind({
  accepts: ({ ext }) => isMarkdownExtension(ext),
  load: readText,
  limit: maxTextBytes,
  View: lazyComponent(() => import("./markdown-preview.tsx")),
})
