export type Availability = "checking" | "available" | "unavailable"
export type AvailabilityMap = Readonly<Record<string, Availability>>

const maxConcurrentChecks = 4

/** Checks which folders can be reached, a few at a time. A new pass makes the results of older ones stale. */
export function createWorkspaceChecks(
  isAvailable: (path: string) => Promise<boolean>,
  onChange: (statuses: AvailabilityMap) => void,
) {
  let pass = 0
  let statuses: AvailabilityMap = {}
  let freeSlots = maxConcurrentChecks
  const slotQueue: (() => void)[] = []

  const show = (next: AvailabilityMap) => {
    statuses = next
    onChange(next)
  }
  const withSlot = async (work: () => Promise<void>) => {
    if (freeSlots > 0) freeSlots--
    else await new Promise<void>(resolve => slotQueue.push(resolve))
    await work().finally(() => {
      const next = slotQueue.shift()
      if (next) next()
      else freeSlots++
    })
  }
  const check = async (path: string, ownPass: number) => {
    if (ownPass !== pass) return
    const found = (await isAvailable(path).catch(() => false)) ? "available" : "unavailable"
    if (ownPass === pass && statuses[path] !== found) show({ ...statuses, [path]: found })
  }

  return {
    start(paths: readonly string[]): void {
      const ownPass = ++pass
      show(Object.fromEntries(paths.map(path => [path, statuses[path] ?? "checking"])))
      for (const path of paths) withSlot(() => check(path, ownPass))
    },
    end(): void {
      pass++
    },
  }
}
