import { join } from "node:path"
import { clockTime } from "../cron/clock.ts"

/* Where an agent's memory lies in its workspace. Agents who share a workspace share their memory. */

export const notesFolder = (workspace: string) => join(workspace, "memory")
export const memoryFile = (workspace: string) => join(workspace, "MEMORY.md")
export const diaryFile = (workspace: string) => join(workspace, "DREAMS.md")

/** The notes of a day as a path in the workspace. */
export const noteOf = (day: string) => `memory/${day}.md`

/** The day of a note; nothing for notes about something else. */
export const dayOfNote = (path: string) => /^memory\/(\d{4}-\d\d-\d\d)\.md$/.exec(path)?.[1]

/** A date here, as 2026-12-31: Sweden writes it so. */
export const dayAt = (time: number) => new Date(time).toLocaleDateString("sv-SE")

export const today = () => dayAt(clockTime())

export function yesterday() {
  const date = new Date(clockTime())
  date.setDate(date.getDate() - 1)
  return dayAt(date.getTime())
}
