import { textLimit } from "../../size-limits.ts"
import { readText } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Also files of which nothing is known: most of them hold text. */
export const text = previewKind({
  takes: () => true,
  load: readText,
  limit: textLimit,
  hasSource: true,
})
