import { networkInterfaces } from "node:os"
import { watchSleep } from "./watch-sleep.ts"

/**
 * Returns a function that returns whether, since its last call, this computer's addresses have changed, as by a VPN, or
 * it has slept for minutes. Earlier connections are often dead then, without an error.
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

/** Leaves out link-local addresses: they lead nowhere, and come and go with containers. */
function ownAddresses(): string {
  const all = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  const addresses = all.map(({ address }) => address).filter(address => !address.startsWith("fe80:"))
  return addresses.join()
}
