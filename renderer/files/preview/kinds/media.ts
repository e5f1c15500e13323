import { bytesLimit } from "../../size-limits.ts"
import { refuse } from "../read-file.ts"
import { previewKind } from "./kind.ts"

/** Sound and film, which a player of the system shows better. */
export const media = previewKind({
  takes: ({ contentType }) => contentType === "video" || contentType === "audio",
  load: refuse("noPreview"),
  limit: bytesLimit,
})
