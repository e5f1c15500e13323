import { create } from "zustand"

/**
 * The web addresses whose pictures the user has asked for, as long as the window lives: a row that is scrolled away
 * and comes back shows its picture again.
 */
const useAddresses = create<ReadonlySet<string>>(() => new Set())

/** As the browser reads it: "//host/a.png" leads to the web, too. Nothing for what stays on this machine. */
export function webAddress(address: string): URL | undefined {
  const page = globalThis.location
  const url = URL.parse(address, page?.href)
  return url && /^https?:$/.test(url.protocol) && url.origin !== page?.origin ? url : undefined
}

/** Whether the address must not be asked for anything yet. */
export function useIsHeldBack(address = "", waits: boolean): boolean {
  const isWanted = useAddresses(addresses => addresses.has(address))
  return waits && !isWanted && webAddress(address) !== undefined
}

export const showAddress = (address: string) =>
  useAddresses.setState(addresses => new Set([...addresses, address]), true)
