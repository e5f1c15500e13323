import { Moon } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

export const dreamsPage: PageDefinition = {
  path: "/dreams",
  load: async () => (await import("./dreams-page.tsx")).DreamsPage,
  devModeOnly: true,
  sidebar: { icon: Moon, label: "brantlixDreams", testId: "sidebar-nav-dreams" },
}
