import { networkInterfaces } from "node:os"
import { watchSleep } from "./watch-sleep.ts"

/**
 * Tells at each call whether this computer's addresses have changed since the one before, as by a VPN that comes up, or
 * whether it has slept. A connection from before is often dead without a word.
 */
export function watchNetwork(): () => boolean {
  let before = ownAddresses()
  const hasSlept = watchSleep()
  return () => {
    const now = ownAddresses()
    const hasChanged = hasSlept() || now !== before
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
