/*
 * Defines the page for image generation, whose code is imported only when `load` is called.
 */
import { Image } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

export const imageGenerationPage: PageDefinition = {
  path: "/image-generation",
  load: async () => (await import("./image-generation-page.tsx")).ImageGenerationPage,
  devModeOnly: true,
  sidebar: { icon: Image, label: "imageGeneration", testId: "sidebar-nav-image-generation" },
}
