export interface LoadWish {
  /** The messengers themselves are asked. */
  probe: boolean
  /** The gateway isn't asked. */
  configOnly: boolean
}

/** One load at a time. All that is asked for meanwhile becomes one more, which does for everybody. */
export function mergeLoads(load: (wish: LoadWish) => Promise<void>) {
  let running: Promise<void> | undefined
  let next: { wish: LoadWish; done: Promise<void> } | undefined

  const start = (wish: LoadWish) => {
    running = load(wish).finally(() => {
      running = undefined
    })
    return running
  }

  return ({ probe = false, configOnly = false }: Partial<LoadWish> = {}): Promise<void> => {
    if (next) {
      next.wish.probe ||= probe
      next.wish.configOnly &&= configOnly
      return next.done
    }
    const wish = { probe, configOnly }
    if (!running) return start(wish)
    const done = running.then(() => {
      next = undefined
      return start(wish)
    })
    next = { wish, done }
    return done
  }
}
