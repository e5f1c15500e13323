export interface LoadOptions {
  /** Has the gateway ask the messengers themselves. */
  probe: boolean
  /** Reads only the configuration, without asking the gateway. */
  configOnly: boolean
}

/** Runs one load at a time. All calls during a load share a single one that follows it. */
export function mergeLoads(load: (options: LoadOptions) => Promise<void>) {
  let running: Promise<void> | undefined
  let next: { wish: LoadOptions; done: Promise<void> } | undefined

  const start = (options: LoadOptions) => {
    running = load(options).finally(() => {
      running = undefined
    })
    return running
  }

  return ({ probe = false, configOnly = false }: Partial<LoadOptions> = {}): Promise<void> => {
    if (next) {
      next.wish.probe ||= probe
      next.wish.configOnly &&= configOnly
      return next.done
    }
    const options = { probe, configOnly }
    if (!running) return start(options)
    const done = running.then(() => {
      next = undefined
      return start(options)
    })
    next = { wish: options, done }
    return done
  }
}
