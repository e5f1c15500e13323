import { isHtmlExtension } from "../../../file-types.ts"
import { lazyComponent } from "../../../lazy-load.tsx"
import { maxTextBytes } from "../../../size-limits.ts"
import { readText } from "../../read-file.ts"
import { previewKind } from "../kind.ts"

export const html = previewKind({
  accepts: ({ ext }) => isHtmlExtension(ext),
  load: readText,
  limit: maxTextBytes,
  View: lazyComponent(() => import("./html-view.tsx")),
  hasSource: true,
})
