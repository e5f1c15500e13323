import { networkInterfaces } from "node:os"

/**
 * Tells at each call whether this computer's addresses have changed since the one before, as by a VPN that comes up. A
 * connection from before such a change is often dead without a word.
 */
export function watchNetwork(): () => boolean {
  let before = ownAddresses()
  return () => {
    const now = ownAddresses()
    const hasChanged = now !== before
    before = now
    return hasChanged
  }
}

/** Without those that each interface gives itself: they lead nowhere, and come and go with containers. */
function ownAddresses(): string {
  const all = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  const addresses = all.map(({ address }) => address).filter(address => !address.startsWith("fe80:"))
  return addresses.join()
}
