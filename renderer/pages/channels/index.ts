import { Radio } from "lucide-react"
import type { PageDefinition } from "../page-definition.ts"

export const channelsPage: PageDefinition = {
  path: "/channels",
  load: async () => (await import("./channels-page.tsx")).ChannelsPage,
  sidebar: { icon: Radio, label: "channels", testId: "sidebar-nav-channels" },
  on: {
    "gateway:channel-status": async event => {
      const [{ applyChannelStatus }, { useChannelsStore }] = await Promise.all([
        import("../../core/gateway-events/channel-status.ts"),
        import("./store/channels-store.ts"),
      ])
      applyChannelStatus(useChannelsStore, event as object)
    },
  },
}
