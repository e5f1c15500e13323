import { setDefaultResultOrder } from "node:dns"
import { setDefaultAutoSelectFamilyAttemptTimeout } from "node:net"

/**
 * Gives each address of a host five seconds. By default, Node gives up on one after a quarter of a second if the host
 * has another. On a train no address responds so soon, and without IPv6 the other one leads nowhere: no host could be
 * reached.
 */
export function raiseConnectTimeout(): void {
  setDefaultAutoSelectFamilyAttemptTimeout(5000)
  // Otherwise, without IPv6, an IPv6 address could cost those five seconds at each connection.
  setDefaultResultOrder("ipv4first")
}
