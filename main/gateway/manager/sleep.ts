/** Unlike the one in `node:timers/promises`, it follows the fake timers of tests. */
export const sleep = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))
