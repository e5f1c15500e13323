import type { Feature } from "../feature.ts"
import { imageGenerate } from "./image-generate.ts"

export const images: Feature = {
  name: "pictures",
  tools: [imageGenerate],
  start: async () => (await import("./background.ts")).finishLeftoverOrders(),
}
