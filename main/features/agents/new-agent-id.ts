import { mainAgentId } from "./agent-entries.ts"

/** Makes an agent's id from its name, with a number at its end if the id is taken. */
export function newAgentId(name: string, isTaken: (id: string) => boolean): string {
  const slug = slugOf(name)
  let id = slug
  for (let count = 2; isTaken(id); count++) id = `${slug}-${count}`
  return id
}

/** Characters. Folders are named after the id, and no file system allows names of more than 255. */
const maxLength = 200

function slugOf(name: string): string {
  const slug = name
    .normalize("NFKD")
    .replaceAll(/[^a-zA-Z0-9_\s-]/g, "")
    .toLowerCase()
    .replaceAll(/[_\s-]+/g, "-")
    .slice(0, maxLength)
    .replaceAll(/^-|-$/g, "")
  return !slug || /^\d+$/.test(slug) || slug === mainAgentId ? "agent" : slug
}
