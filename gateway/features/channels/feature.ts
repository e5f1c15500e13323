import { textParam } from "../../server/methods.ts"
import type { Feature } from "../feature.ts"

/** Imports the rest on demand: every command loads this file, but only the running gateway needs it. */
export const channels: Feature = {
  name: "channels",
  methods: {
    "channels.status": async ({ probe }) =>
      (await import("./channels-status.ts")).channelsStatus(probe === true),
    "channels.connect": async params =>
      (await import("./reconnect.ts")).reconnect(textParam(params, "channelId")),
  },
  problems: async () => (await import("./problems.ts")).channelProblems(),
  ready: async () => (await import("./start-channels.ts")).startChannels(),
  stop: async () => (await import("./start-channels.ts")).stopChannels(),
}
