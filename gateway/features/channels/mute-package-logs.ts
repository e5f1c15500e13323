const drop = () => {}

/**
 * The packages of the messengers talk on the console, some without a switch for it: that of WhatsApp shows the keys of
 * its chats there, and the application takes each line of errors for a warning. This program has its own log.
 */
export function mutePackageLogs() {
  Object.assign(console, { debug: drop, error: drop, info: drop, log: drop, trace: drop, warn: drop })
}
