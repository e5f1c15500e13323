import { isHtmlExtension } from "../../../file-types.ts"
import { onDemand } from "../../../lazy-load.tsx"
import { textLimit } from "../../../size-limits.ts"
import { readText } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const html = previewKind({
  takes: ({ ext }) => isHtmlExtension(ext),
  load: readText,
  limit: textLimit,
  View: onDemand(() => import("./view.tsx")),
  hasSource: true,
})
