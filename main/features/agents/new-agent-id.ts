import { mainAgentId } from "./agent-entries.ts"

/** An id for a new agent, made of its name; with a number behind it when it is taken. */
export function newAgentId(name: string, isTaken: (id: string) => boolean): string {
  const slug = slugOf(name)
  let id = slug
  for (let count = 2; isTaken(id); count++) id = `${slug}-${count}`
  return id
}

/** Folders are named after it, and no file system takes more than 255 letters. */
const longest = 200

function slugOf(name: string): string {
  const slug = name
    .normalize("NFKD")
    .replaceAll(/[^a-zA-Z0-9_\s-]/g, "")
    .toLowerCase()
    .replaceAll(/[_\s-]+/g, "-")
    .slice(0, longest)
    .replaceAll(/^-|-$/g, "")
  return !slug || /^\d+$/.test(slug) || slug === mainAgentId ? "agent" : slug
}
