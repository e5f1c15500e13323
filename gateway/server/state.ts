/** The state of the running gateway that its modules share. */
export const state = { port: 0, token: "", ready: false, startedAt: Date.now() }
