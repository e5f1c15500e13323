/** What the parts of the server know of the running program. */
export const state = { port: 0, token: "", ready: false, startedAt: Date.now() }
