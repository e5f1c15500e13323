import { maxBinaryBytes } from "../../size-limits.ts"
import { failingLoader } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Audio and video files. They can only be opened in another program, since the system has better players. */
export const media = previewKind({
  accepts: ({ contentType }) => contentType === "video" || contentType === "audio",
  load: failingLoader("noPreview"),
  limit: maxBinaryBytes,
})
