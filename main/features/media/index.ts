import type { Feature } from "../../core/startup/parts.ts"
import { imageService } from "./image-service/index.ts"
import { saveImage } from "./save-image.ts"
import { createThumbnails } from "./thumbnails.ts"

/** Pictures of the chat: small previews, and copies in the user's folders. */
export const media: Feature = {
  name: "media",
  host: ({ chat }) => ({
    media: { thumbnails: createThumbnails(chat.attachmentAccess), saveImage, ...imageService },
  }),
}
