import { onRunEvent } from "../agent/emit.ts"
import { onConfigChange } from "../config/config.ts"
import type { Feature } from "../features/feature.ts"
import { broadcast } from "./connection.ts"
import { connect } from "./handshake.ts"
import { health, status } from "./health.ts"
import { presence } from "./presence.ts"
import { requestStop } from "./stop.ts"

export const basicMethods: Feature = {
  name: "basic methods",
  methods: {
    connect,
    health,
    status,
    "system-presence": presence,
    shutdown: () => {
      // Stops only after the response was sent.
      setImmediate(requestStop)
    },
  },
  start() {
    const broadcastHealth = () => broadcast("health", health())
    onConfigChange(broadcastHealth)
    onRunEvent(({ type }) => {
      if (type === "started" || type === "ended") broadcastHealth()
    })
  },
}
