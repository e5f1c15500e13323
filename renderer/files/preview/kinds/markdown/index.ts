import { isMarkdownExtension } from "../../../file-types.ts"
import { onDemand } from "../../../lazy-load.tsx"
import { textLimit } from "../../../size-limits.ts"
import { readText } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const markdown = previewKind({
  takes: ({ ext }) => isMarkdownExtension(ext),
  load: readText,
  limit: textLimit,
  View: onDemand(() => import("./view.tsx")),
})
