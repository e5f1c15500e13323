const drop = () => {}

/**
 * Silences the console for the packages of the messengers, some of which have no option for that. WhatsApp's logs the
 * keys of its chats, and the application takes each line on stderr for a warning. The gateway has a log of its own.
 */
export function mutePackageLogs() {
  Object.assign(console, { debug: drop, error: drop, info: drop, log: drop, trace: drop, warn: drop })
}
