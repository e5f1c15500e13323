import { warnOnce } from "../../core/warn-once.ts"

/** Logs once why something of a skill is left out. A missing file isn't worth a message. */
export function logUnreadable(path: string, error: unknown): undefined {
  const { code } = error as NodeJS.ErrnoException
  if (code !== "ENOENT" && code !== "ENOTDIR") warnOnce(`[skills] ${path} can't be read`, error)
}
