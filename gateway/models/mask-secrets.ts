/** How keys look that this program does not know: another program may have put one into the request on its way. */
const lookalikes = [
  /(?<![A-Za-z0-9])sk-[\w-]{8,}/g,
  /\b(?=[a-z_]*\d)\w{32,}/gi,
  // Behind such a word, whatever has a digit and is long enough.
  /(?<=(?<![a-z])(?:bearer|key|token|secret|password)\b(?: provided| is)?["'`]?[\s:=]{1,3}["'`]?)(?=[^\s\d]*\d)[^\s"'`,;)]{8,}/gi,
]

/** For what a provider says: many repeat the key that they refuse. */
export function maskSecrets(text: string, known: string[]): string {
  const withoutKnown = known.reduce((rest, secret) => rest.replaceAll(secret, "…"), text)
  return lookalikes.reduce((rest, pattern) => rest.replace(pattern, "…"), withoutKnown)
}
