/** Patterns for keys that the settings don't contain: another program may have added one to the request. */
const keyPatterns = [
  // OpenAI and others: finds `sk-proj-a1b2c3d4e5`, but not the folder `sk-learn-demo`, since a part must mix letters
  // and digits.
  /(?<![A-Za-z0-9])sk-(?=[\w-]{0,100}?(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z0-9]{8,})[\w-]{8,}/g,
  // Google.
  /(?<![A-Za-z0-9])AIza[\w-]{30,}/g,
  // Telegram bots.
  /(?<!\d)\d{6,12}:[\w-]{35}(?![\w-])/g,
  // Any word of 32 characters or more with a digit.
  /\b(?=[a-z_]*\d)\w{32,}/gi,
  // A value with a digit after "key", "token" and the like: finds "Incorrect API key provided: abc12345", but not "key
  // expired".
  /(?<=(?<![a-z])(?:bearer|key|token|secret|password)\b(?: provided| is)?["'`]?[\s:=]{1,3}["'`]?)(?=[^\s\d]*\d)[^\s"'`,;)]{8,}/gi,
]

/** What people enter where no key is needed, such as "none". Masking it would hide ordinary words. */
const isWord = (secret: string) => /^[a-z]{1,7}$/i.test(secret)

/** Masks API keys in a provider's message, since many repeat the key that they reject. */
export function maskSecrets(text: string, knownSecrets: string[]): string {
  const keys = knownSecrets.filter(secret => !isWord(secret))
  const withoutKnown = keys.reduce((rest, secret) => rest.replaceAll(secret, "…"), text)
  return keyPatterns.reduce((rest, pattern) => rest.replace(pattern, "…"), withoutKnown)
}
