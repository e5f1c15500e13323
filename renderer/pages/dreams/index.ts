import { Moon } from "lucide-react"
import type { Page } from "../page.ts"

export const dreamsPage: Page = {
  path: "/dreams",
  load: async () => (await import("./dreams-page.tsx")).DreamsPage,
  devModeOnly: true,
  sidebar: { icon: Moon, label: "brantlixDreams", testId: "sidebar-nav-dreams" },
}
