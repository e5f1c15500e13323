/** What the user has set in an environment variable, or else the usual value. No address ends with a slash. */
export const envSetting = (variable: string, usual: string): string =>
  process.env[variable]?.trim().replace(/\/+$/, "") || usual
