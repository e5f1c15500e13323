/**
 * Returns the value of an environment variable, or `fallback` if it is unset or empty. Removes slashes at its end, as
 * most values are URLs.
 */
export const envSetting = (variable: string, fallback: string): string =>
  process.env[variable]?.trim().replace(/\/+$/, "") || fallback
