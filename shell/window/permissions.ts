import type { Connection } from "../browser/connect.ts"

/** The page shows content from programs on this machine, above all the gateway. The browser would block that. */
const granted = ["loopback-network", "local-network"]

export function grantPermissions(connection: Connection, origin: string): void {
  for (const name of granted) {
    connection
      .send("Browser.setPermission", { permission: { name }, setting: "granted", origin })
      // An older browser doesn't know these permissions, and blocks nothing.
      .catch(() => {})
  }
}
