/** The state of the running gateway that its modules share. */
export const serverState = { port: 0, token: "", ready: false, startedAt: Date.now() }
