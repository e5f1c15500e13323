/**
 * Returns the system's language as a language tag, for example "en-US". Of all `Intl` objects that know it,
 * `PluralRules` loads fastest.
 */
export const systemLocale = (): string => new Intl.PluralRules().resolvedOptions().locale

/** Returns the languages in the order that the user prefers. `LANGUAGE` is a list such as "ru:en_GB". */
export function preferredLanguages(env: NodeJS.ProcessEnv, locale: string): string[] {
  const listed = (env.LANGUAGE ?? "").split(":").map(name => name.replace(/[.@].*$/, "").replaceAll("_", "-"))
  return [...new Set([...listed.filter(name => name && name !== "C"), locale])]
}
