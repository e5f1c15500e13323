import { loadedOnUse } from "../../core/host-api/loaded-on-use.ts"
import type { Feature } from "../../feature.ts"
import { saveImage } from "./save-image.ts"
import { createThumbnails } from "./thumbnails.ts"

/** Pictures of the chat: small previews, copies in the user's folders, and the service that makes them. */
export const media: Feature = {
  name: "media",
  host: ({ chat }) => ({
    media: {
      thumbnails: createThumbnails(chat.attachmentAccess),
      saveImage,
      ...loadedOnUse(
        [
          "imageGenerationSettings",
          "saveImageGenerationSettings",
          "imageGenerationProviders",
          "testImageGeneration",
        ],
        async () => (await import("./image-service/index.ts")).imageService,
      ),
    },
  }),
}
