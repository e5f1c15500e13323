import { bytesLimit } from "../../size-limits.ts"
import { refuse } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Documents that only other programs can show. */
export const office = previewKind({
  takes: ({ contentType }) => contentType === "document",
  load: refuse("unsupported"),
  limit: bytesLimit,
})
