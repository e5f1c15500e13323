import { textParam } from "../../server/methods.ts"
import type { Feature } from "../feature.ts"

/** Imported on demand: every command loads this file, but only the running gateway needs the rest. */
const loadRuntime = () => import("./runtime.ts")

export const channels: Feature = {
  name: "channels",
  methods: {
    "channels.status": async ({ probe }) => (await loadRuntime()).channelsStatus(probe === true),
    "channels.connect": async params => (await loadRuntime()).reconnect(textParam(params, "channelId")),
  },
  problems: async () => (await import("./problems.ts")).channelProblems(),
  ready: async () => (await loadRuntime()).startChannels(),
  stop: async () => (await loadRuntime()).stopChannels(),
}
