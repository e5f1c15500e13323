import { networkInterfaces, uptime } from "node:os"

/** A service gives a connection up when nobody has taken what it sent for minutes. */
const longMs = 5 * 60_000

/**
 * Tells at each call whether this computer has slept for minutes since the one before. What was connected to another one
 * is dead then, and nothing says so.
 */
export function watchSleep(): () => boolean {
  // On Linux, only the first goes on meanwhile. The clock on the wall does, too, but may be set during an answer.
  const slept = () => uptime() * 1000 - performance.now()
  let before = slept()
  return () => {
    const now = slept()
    const hasSlept = now - before > longMs
    before = now
    return hasSlept
  }
}

/** Calls `act` soon after such a sleep, unless `url` is on this computer: what slept along goes on. */
export function onWaking(url: string | undefined, act: () => void): () => void {
  if (isHere(url)) return () => {}
  const hasSlept = watchSleep()
  const timer = setInterval(() => hasSlept() && act(), 2000)
  return () => clearInterval(timer)
}

/** Many type this computer's address in its network, for a model that serves the others there, too. */
function isHere(url = ""): boolean {
  const host = URL.parse(url)?.hostname.replace(/^\[|\]$/g, "") ?? ""
  const own = Object.values(networkInterfaces()).flatMap(list => list ?? [])
  return /^(localhost|0\.0\.0\.0|127\..*|::1?)$/.test(host) || own.some(({ address }) => address === host)
}
