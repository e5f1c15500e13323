/** Quotes a path as one word of a POSIX shell. */
export const quotePosixPath = (path: string) => `"${path.replace(/[\\"$`]/g, "\\$&")}"`

/** Quotes a path as one word of PowerShell. */
export const quotePowerShell = (path: string) => `'${path.replaceAll("'", "''")}'`
