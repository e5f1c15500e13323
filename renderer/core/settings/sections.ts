import type { ComponentType } from "react"
import { GatewaySection } from "./gateway-section.tsx"
import { GeneralSection } from "./general-section.tsx"
import { ProvidersSection } from "./providers/providers-section.tsx"

interface SettingsSection {
  /** "/settings/<id>" leads to it. */
  id: "general" | "ai-providers" | "gateway" | "developer" | "updates" | "support" | "about"
  component: ComponentType
}

/** In the order in which the page shows them. */
export const sections: readonly SettingsSection[] = [
  { id: "general", component: GeneralSection },
  { id: "ai-providers", component: ProvidersSection },
  { id: "gateway", component: GatewaySection },
]
