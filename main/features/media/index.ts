import type { Feature } from "../../core/startup/parts.ts"
import { saveImage } from "./save-image.ts"
import { createThumbnails } from "./thumbnails.ts"

/** Much code, which the window's first requests would have to wait for. */
const imageService = async () => (await import("./image-service/index.ts")).imageService

/** Pictures of the chat: small previews, copies in the user's folders, and the service that makes them. */
export const media: Feature = {
  name: "media",
  host: ({ chat }) => ({
    media: {
      thumbnails: createThumbnails(chat.attachmentAccess),
      saveImage,
      imageGenerationSettings: async () => (await imageService()).imageGenerationSettings(),
      saveImageGenerationSettings: async payload =>
        (await imageService()).saveImageGenerationSettings(payload),
      imageGenerationProviders: async () => (await imageService()).imageGenerationProviders(),
      testImageGeneration: async payload => (await imageService()).testImageGeneration(payload),
    },
  }),
}
