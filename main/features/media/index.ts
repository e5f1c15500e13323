import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import type { Feature } from "../../feature.ts"

/** Images in chats: small previews, copies in the user's folders, and the service that generates them. */
export const media: Feature = {
  name: "media",
  host: ({ chat }) => ({
    media: {
      ...lazyActions(["thumbnails"], async () => {
        const { createThumbnails } = await import("./thumbnails.ts")
        return { thumbnails: createThumbnails(chat.attachmentAccess) }
      }),
      ...lazyActions(["saveImage"], () => import("./save-image.ts")),
      ...lazyActions(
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
