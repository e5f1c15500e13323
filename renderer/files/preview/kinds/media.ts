import { bytesLimit } from "../../size-limits.ts"
import { refuse } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Audio and video files, for which the system has better players. */
export const media = previewKind({
  takes: ({ contentType }) => contentType === "video" || contentType === "audio",
  load: refuse("noPreview"),
  limit: bytesLimit,
})
