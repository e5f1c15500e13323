import {
  BookOpen,
  Bot,
  ChartColumn,
  Clock,
  Image,
  type LucideIcon,
  Moon,
  Puzzle,
  Radio,
  Settings,
} from "lucide-react"
import type common from "../../locales/en/common.json"
import { findRoute, type PageRoute } from "../routes.tsx"

export interface NavEntry {
  to: string
  icon: LucideIcon
  /** Its text is "sidebar.<label>". */
  label: keyof typeof common.sidebar
  testId: string
}

/** The sidebar's pages in their order, also those that are still to come. */
export const navEntries: readonly NavEntry[] = [
  { to: "/agents", icon: Bot, label: "agents", testId: "sidebar-nav-agents" },
  { to: "/channels", icon: Radio, label: "channels", testId: "sidebar-nav-channels" },
  { to: "/skills", icon: Puzzle, label: "skills", testId: "sidebar-nav-skills" },
  { to: "/knowledge", icon: BookOpen, label: "knowledge", testId: "sidebar-nav-knowledge" },
  { to: "/cron", icon: Clock, label: "cronTasks", testId: "sidebar-nav-cron" },
  { to: "/models", icon: ChartColumn, label: "models", testId: "sidebar-nav-models" },
  { to: "/settings", icon: Settings, label: "settings", testId: "sidebar-nav-settings" },
  { to: "/image-generation", icon: Image, label: "imageGeneration", testId: "sidebar-nav-image-generation" },
  { to: "/dreams", icon: Moon, label: "brantlixDreams", testId: "sidebar-nav-dreams" },
]

/** The entries whose page the user can open. */
export const shownNavEntries = (routes: readonly PageRoute[], devMode: boolean) =>
  navEntries.filter(({ to }) => {
    const route = findRoute(to, routes)
    return route && (devMode || !route.devModeOnly)
  })
