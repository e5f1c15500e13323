/**
 * Returns the value of an environment variable, or `usual` if it is unset or empty. Removes slashes at the end, since
 * most values are URLs.
 */
export const envSetting = (variable: string, usual: string): string =>
  process.env[variable]?.trim().replace(/\/+$/, "") || usual
