/** How keys look that this program does not know: another program may have put one into the request on its way. */
const lookalikes = [
  // One of its parts has letters and digits mixed: "sk-learn-demo" is a folder.
  /(?<![A-Za-z0-9])sk-(?=[\w-]{0,100}?(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z0-9]{8,})[\w-]{8,}/g,
  /(?<![A-Za-z0-9])AIza[\w-]{30,}/g,
  // A Telegram bot's.
  /(?<!\d)\d{6,12}:[\w-]{35}(?![\w-])/g,
  /\b(?=[a-z_]*\d)\w{32,}/gi,
  // Behind such a word, whatever has a digit and is long enough.
  /(?<=(?<![a-z])(?:bearer|key|token|secret|password)\b(?: provided| is)?["'`]?[\s:=]{1,3}["'`]?)(?=[^\s\d]*\d)[^\s"'`,;)]{8,}/gi,
]

/** What people write where a key is asked for and none is needed. In a text it is an ordinary word. */
const isWord = (secret: string) => /^[a-z]{1,7}$/i.test(secret)

/** For what a provider says: many repeat the key that they refuse. */
export function maskSecrets(text: string, known: string[]): string {
  const keys = known.filter(secret => !isWord(secret))
  const withoutKnown = keys.reduce((rest, secret) => rest.replaceAll(secret, "…"), text)
  return lookalikes.reduce((rest, pattern) => rest.replace(pattern, "…"), withoutKnown)
}
