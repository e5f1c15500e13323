import { setDefaultResultOrder } from "node:dns"
import { setDefaultAutoSelectFamilyAttemptTimeout } from "node:net"

/**
 * Node gives an address up after a quarter of a second when the name has another one. On a train no address answers so
 * soon, and where there is no IPv6 the other one leads nowhere: nothing could be reached.
 */
export function raiseConnectTimeout(): void {
  setDefaultAutoSelectFamilyAttemptTimeout(5000)
  // One that leads nowhere would otherwise cost those seconds at each connection.
  setDefaultResultOrder("ipv4first")
}
