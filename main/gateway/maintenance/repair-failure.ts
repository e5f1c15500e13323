import { isDiskFull } from "../../core/text-of.ts"

const reasons: Record<string, string> = {
  EACCES: "permission was denied",
  EPERM: "permission was denied",
  EROFS: "the disk can only be read",
  EEXIST: "something else lies in its place",
  ENOTDIR: "something else lies in its place",
  "database is locked": "another program has it open",
}

/** Whether the operating system refused access to a file, so that its content isn't to blame. */
export const isRefusedBySystem = (error: unknown): error is NodeJS.ErrnoException =>
  error instanceof Error && "syscall" in error

/**
 * Builds the error that ends a launch, for the user to read. `isRetryableStartupError` recognises its first words: a
 * retry can't help. `path` is for system errors that don't name their file.
 */
export function repairFailure(what: string, cause: unknown, path: string): Error {
  const { code = "", path: refused = path, message } = cause as NodeJS.ErrnoException
  const reason = isDiskFull(cause)
    ? "the disk, or your share of it, is full"
    : (reasons[code] ?? reasons[message] ?? message)
  return new Error(
    `Brantlix legacy state repair failed: ${what}. ${refused} can't be read or written: ${reason}. ` +
      "Mend this, then restart the gateway.",
    { cause },
  )
}
