import { maxTextBytes } from "../../size-limits.ts"
import { readText } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Texts, and files of unknown types, since most of them are text. */
export const text = previewKind({
  accepts: () => true,
  load: readText,
  limit: maxTextBytes,
  hasSource: true,
})
