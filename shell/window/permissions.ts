import type { Connection } from "../browser/connect.ts"

/** The page shows what programs on this machine serve, the gateway first of all. The browser would block that. */
const granted = ["loopback-network", "local-network"]

export function grantPermissions(connection: Connection, origin: string): void {
  for (const name of granted) {
    connection
      .send("Browser.setPermission", { permission: { name }, setting: "granted", origin })
      // An older browser has no such permission and blocks nothing.
      .catch(() => {})
  }
}
