import { networkInterfaces, uptime } from "node:os"

/** Milliseconds. Services close a connection if nobody has accepted their data for minutes. */
const minSleepMs = 5 * 60_000

/**
 * Returns a function that returns whether this computer has slept for minutes since its last call. Connections to other
 * computers are dead then, without an error.
 */
export function watchSleep(): () => boolean {
  // On Linux, `uptime` counts the time asleep, `performance.now` doesn't. `Date.now` does as well, but the clock can be
  // set in the meantime.
  const slept = () => uptime() * 1000 - performance.now()
  let before = slept()
  return () => {
    const now = slept()
    const hasSlept = now - before > minSleepMs
    before = now
    return hasSlept
  }
}

/**
 * Calls `act` soon after the computer has slept for minutes, until the returned function is called. Does nothing if
 * `url` is on this computer: the service has slept as well, so the connection continues.
 */
export function onWaking(url: string | undefined, act: () => void): () => void {
  if (isThisComputer(url)) return () => {}
  const hasSlept = watchSleep()
  const timer = setInterval(() => hasSlept() && act(), 2000)
  return () => clearInterval(timer)
}

/**
 * Whether a URL leads to this computer. Many users enter its network address, for a model that other computers use as
 * well.
 */
function isThisComputer(url = ""): boolean {
  const host = URL.parse(url)?.hostname.replace(/^\[|\]$/g, "") ?? ""
  const own = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  return /^(localhost|0\.0\.0\.0|127\..*|::1?)$/.test(host) || own.some(({ address }) => address === host)
}
