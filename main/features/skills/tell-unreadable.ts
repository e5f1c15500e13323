import { warnOnce } from "../../core/warn-once.ts"

/** Logs why something of a skill is left out. What isn't there at all is no failure. */
export function tellUnreadable(path: string, error: unknown): undefined {
  const { code } = error as NodeJS.ErrnoException
  if (code !== "ENOENT" && code !== "ENOTDIR") warnOnce(`[skills] ${path} can't be read`, error)
}
