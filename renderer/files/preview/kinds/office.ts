import { maxBinaryBytes } from "../../size-limits.ts"
import { failingLoader } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Documents that only other programs can show. */
export const office = previewKind({
  accepts: ({ contentType }) => contentType === "document",
  load: failingLoader("unsupported"),
  limit: maxBinaryBytes,
})
