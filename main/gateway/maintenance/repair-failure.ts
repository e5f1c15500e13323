const reasons: Record<string, string> = {
  ENOSPC: "the disk is full",
  EDQUOT: "your share of the disk is full",
  EACCES: "permission was denied",
  EPERM: "permission was denied",
  EROFS: "the disk can only be read",
  EEXIST: "something else lies in its place",
  ENOTDIR: "something else lies in its place",
  "database is locked": "another program has it open",
}

/** Whether the system refused a file: what stands in it is not to blame. */
export const isRefusedBySystem = (error: unknown): error is NodeJS.ErrnoException =>
  error instanceof Error && "syscall" in error

/**
 * The end of a launch, for its user. The start flow knows the first words: trying again would not help. Some refusals
 * of the system don't name their file, then `path` stands for it.
 */
export function repairFailure(what: string, cause: unknown, path: string): Error {
  const { code = "", path: refused = path, message } = cause as NodeJS.ErrnoException
  const reason = `${refused} can't be read or written: ${reasons[code] ?? reasons[message] ?? message}`
  return new Error(
    `Brantlix legacy state repair failed: ${what}. ${reason}. Mend this, then restart the gateway.`,
    { cause },
  )
}
