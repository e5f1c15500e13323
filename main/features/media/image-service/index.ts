/*
 * Joins the reading, saving, listing and testing of the image settings into one object for the
 * host API. Three of the actions get success: true added here and reject on failure, while the
 * test generation reports its own success, which can be false.
 */
import type { HostService } from "../../../../common/host-api.ts"
import { listImageGenerationProviders } from "./list-providers.ts"
import { testImageGeneration } from "./make-test-image.ts"
import { readImageGenerationSettings } from "./read-settings.ts"
import { saveImageGenerationSettings } from "./save-settings.ts"

/** The service that generates images for the agents, at a URL of the user's choice. */
export const imageService = {
  imageGenerationSettings: async () => ({ success: true, ...(await readImageGenerationSettings()) }),
  saveImageGenerationSettings: async payload => ({
    success: true,
    ...(await saveImageGenerationSettings(payload)),
  }),
  imageGenerationProviders: async () => ({ success: true, providers: await listImageGenerationProviders() }),
  testImageGeneration,
} satisfies Partial<HostService<"media">>
