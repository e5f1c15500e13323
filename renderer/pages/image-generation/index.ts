import { Image } from "lucide-react"
import type { Page } from "../page.ts"

export const imageGenerationPage: Page = {
  path: "/image-generation",
  load: async () => (await import("./image-generation-page.tsx")).ImageGenerationPage,
  devModeOnly: true,
  sidebar: { icon: Image, label: "imageGeneration", testId: "sidebar-nav-image-generation" },
}
