import type { ComponentType } from "react"
import { AboutSection } from "./about-section.tsx"
import { DeveloperSection } from "./developer/developer-section.tsx"
import { GatewaySection } from "./gateway-section.tsx"
import { GeneralSection } from "./general-section.tsx"
import { ProvidersSection } from "./providers/providers-section.tsx"
import { SupportSection } from "./support-section.tsx"
import { UpdatesSection } from "./updates-section.tsx"

interface SettingsSection {
  /** The section's path is "/settings/<id>". */
  id: "general" | "ai-providers" | "gateway" | "developer" | "updates" | "support" | "about"
  component: ComponentType
}

/** All sections in the order of the page. */
export const sections: readonly SettingsSection[] = [
  { id: "general", component: GeneralSection },
  { id: "ai-providers", component: ProvidersSection },
  { id: "gateway", component: GatewaySection },
  { id: "developer", component: DeveloperSection },
  { id: "updates", component: UpdatesSection },
  { id: "support", component: SupportSection },
  { id: "about", component: AboutSection },
]
