import { CloudSun } from "lucide-react"
import { sleep } from "../core/sleep.ts"
import type { RendererExtension } from "../extensions/extension.ts"
import { rendererExtensions } from "../extensions/registry.ts"
import { Badge } from "../ui/badge.tsx"
import { urlOptions } from "./url-options.ts"

/** Uses every part of the page that an extension can extend. */
const weather: RendererExtension = {
  id: "weather",
  sidebar: {
    navItems: [{ to: "/weather", icon: CloudSun, label: "Weather", testId: "sidebar-nav-weather" }],
    hiddenRoutes: ["/cron"],
  },
  routes: { routes: [{ path: "/weather", component: () => <h1 className="p-6">Sunny</h1> }] },
  skills: { detailMetaComponents: [({ skill }) => <Badge>{`${skill.name}: checked`}</Badge>] },
  chat: {
    composerStatusComponents: [({ gatewayStatus }) => `Weather: ${gatewayStatus.state}`],
    async beforeSend({ text }) {
      await sleep(text.includes("slow") ? 1000 : 100)
      if (text.includes("storm")) throw new Error("The weather service is down.")
      return text.includes("rain") ? { ok: false, message: "No rain, please." } : undefined
    },
  },
}

/** Registers the extension if the page's URL contains "?extension=weather". */
export function registerSampleExtension(): void {
  if (urlOptions.get("extension") === "weather") rendererExtensions.register(weather)
}
