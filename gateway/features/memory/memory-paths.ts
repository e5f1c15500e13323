import { join } from "node:path"
import { clockTime } from "../cron/clock.ts"

/* The paths of an agent's memory in its workspace. Agents with the same workspace share their memory. */

export const notesFolder = (workspace: string) => join(workspace, "memory")
export const memoryFile = (workspace: string) => join(workspace, "MEMORY.md")
export const diaryFile = (workspace: string) => join(workspace, "DREAMS.md")

/** Returns the path of a day's notes, relative to the workspace. */
export const notesFileOf = (day: string) => `memory/${day}.md`

/** Returns the day of a file with notes, or undefined for notes about something else. */
export const dayOfNotesFile = (path: string) => /^memory\/(\d{4}-\d\d-\d\d)\.md$/.exec(path)?.[1]

/** Returns a local date in the Swedish format, such as 2026-12-31. */
export const dayAt = (time: number) => new Date(time).toLocaleDateString("sv-SE")

export const today = () => dayAt(clockTime())

export function yesterday() {
  const date = new Date(clockTime())
  date.setDate(date.getDate() - 1)
  return dayAt(date.getTime())
}
