/*
 * Generates the chat list once, when the module loads, and cycles through the titles and folders
 * to vary it. Deleting replaces the list that both the gateway's "sessions.list" and later
 * deletions read.
 */
import type { HostService } from "../../common/host-api.ts"
import { urlOptions } from "./url-options.ts"

const hourMs = 3_600_000
const folders = ["~/.brantlix/workspace", "/home/anna/site-redesign", "/home/anna/notes", "/home/anna/gone"]
const titles = [
  "Move the pricing table to CSS grid",
  "Why is the build slow on Mondays?",
  "Release notes for 2.4",
  "把价格表改成网格布局并检查窄屏下的显示",
  "Plan a week in Lisbon",
  "A title that somebody pasted whole, ".repeat(6).slice(0, 200),
]

/** 40 chats in four workspaces, one of which is unavailable. "?chats=1000" in the page's URL changes their number. */
const count = Number(urlOptions.get("chats") ?? 40)
let sessions = Array.from({ length: count }, (_, index) => {
  // Spreads the chats over 1000 hours whatever their number: with 40 of them, each is 25 hours
  // older than the one before.
  const updatedAt = Date.now() - (index * 1000 * hourMs) / count
  // Every fifth chat, from the first on, belongs to "reviewer". The key takes the time without its
  // fraction.
  return {
    key: `agent:${index % 5 ? "main" : "reviewer"}:session-${updatedAt.toFixed()}`,
    label: titles[index % titles.length],
    updatedAt,
    workspacePath: folders[index % folders.length],
  }
})

export const listSessions = () => ({ sessions })

export const fakeSessions: Partial<HostService<"sessions">> = {
  summaries: () => ({ success: true, summaries: [] }),
  delete: payload => {
    // A payload without an ID removes nothing.
    sessions = sessions.filter(({ key }) => !("id" in payload) || key !== payload.id)
    return { success: true }
  },
  rename: () => ({ success: true }),
}
