/*
 * Keeps notes in one map and derives the tree, the search results and the paths from it on every
 * call. The map's keys are paths below the local root: requests are stripped of that root on the
 * way in, and answers get it back on the way out. A new or deleted note therefore shows up in the
 * next tree or search without further bookkeeping.
 */
import type { KnowledgeEntry } from "../../common/host/knowledge.ts"
import type { HostService } from "../../common/host-api.ts"
import { cloudRoot, localRoot, noteTitle } from "../../common/knowledge-notes.ts"
import { urlOptions } from "./url-options.ts"

const officeMove = `We move from Mill Lane to Harbour Street 12 on **Friday, 26 February**. The old rooms must be handed over by the end of that month.

## Decided

- Northfield Joinery builds the shelves and the front desk.
- The phone numbers stay. The new line is switched on three days before.
- Nobody works on the day of the move; customers are told two weeks earlier.

## Quotes for the move

| Company | Price | Included |
| --- | ---: | --- |
| Brightway Removals | €1,480 | Boxes, insurance |
| Carter & Sons | €1,720 | Boxes, insurance, packing |
| City Van Hire | €390 | Van only |

## Still to do

- [x] Sign the lease
- [x] Order the internet line
- [ ] Choose one of the three quotes
- [ ] New address on the website and on invoices
`

const root = "/home/you/.brantlix/knowledge"
/**
 * Spread into the answers that name the vault. The "as const" keeps "success" typed as the literal
 * true.
 */
const vault = { success: true as const, root }

interface Note {
  content: string
  /**
   * In milliseconds. Also given out as the modification time, so a note's two times are equal.
   */
  ctime: number
}

/** By path below the local root. "?notes=5000" in the page's URL adds that many. */
const notes = new Map<string, Note>()
/**
 * The times carry no zone, so they are read as local time.
 */
const add = (path: string, time: string, content = `What there is to say about ${path}.\n`) =>
  notes.set(path, { content, ctime: Date.parse(time) })
add("项目资料/Office move.md", "2026-11-24T10:12:03", officeMove)
add("公司资料/Northfield Joinery/Price list 2027.md", "2026-12-14T09:03:07")
add("公司资料/Northfield Joinery/Terms of delivery.md", "2026-03-02T16:41:20")
add("How we work/Answering complaints.md", "2026-08-19T11:25:48")
add("How we work/Closing the month.md", "2026-10-30T17:08:12")
add("项目资料/Website relaunch.md", "2026-12-08T14:30:55")
add("未分类/Printer on the second floor.md", "2026-12-21T08:47:31")
const more = Number(urlOptions.get("notes") ?? 0)
// Spreads the extra notes over 50 folders: number 73 becomes "Archive 23/Note 73.md".
for (let number = 0; number < more; number++)
  add(`Archive ${number % 50}/Note ${number}.md`, "2026-01-05T09:03:07")

/**
 * A path without the local root comes back unchanged, so callers may pass either form.
 */
const inside = (relPath: string) => relPath.replace(`${localRoot}/`, "")

/**
 * Throws for a missing note, with a message in the form of Node's file errors.
 */
function find(relPath: string): Note {
  const note = notes.get(inside(relPath))
  if (!note) throw new Error(`ENOENT: no such file or directory, open '${root}/${inside(relPath)}'`)
  return note
}

const pathsOf = (relPath: string) => ({
  ...vault,
  relPath: `${localRoot}/${inside(relPath)}`,
  absPath: `${root}/${inside(relPath)}`,
})

function readTree(): KnowledgeEntry[] {
  const folder = (name: string, relPath: string, absPath: string): KnowledgeEntry => ({
    ...{ name, relPath, absPath, isDir: true, ctime: 0, mtime: 0, children: [] },
  })
  const local = folder(localRoot, localRoot, root)
  // A map is walked in the order of insertion, so folders appear in the order in which notes first
  // mention them.
  for (const [path, { content, ctime }] of notes) {
    const names = path.split("/")
    const name = names.pop()!
    // Walks down from the local root and makes a folder where one is missing. For the second note
    // of "公司资料/Northfield Joinery", both steps find the folder that the first note made.
    const parent = names.reduce((above, part) => {
      const known = above.children!.find(child => child.name === part)
      if (known) return known
      const made = folder(part, `${above.relPath}/${part}`, `${above.absPath}/${part}`)
      above.children!.push(made)
      return made
    }, local)
    const { relPath, absPath } = pathsOf(path)
    // The size counts UTF-16 units rather than bytes.
    parent.children!.push({ name, relPath, absPath, isDir: false, size: content.length, ctime, mtime: ctime })
  }
  // The cloud root is listed next to the local one, but stays empty.
  return [local, folder(cloudRoot, cloudRoot, "")]
}

/**
 * Path and content are searched together, without regard to case. An empty query matches every
 * note, and the result is cut at 50.
 */
const search = (query: string) =>
  [...notes]
    .filter(([path, { content }]) => `${path}\n${content}`.toLowerCase().includes(query.toLowerCase()))
    .slice(0, 50)
    .map(([path, { content, ctime }]) => ({
      relPath: pathsOf(path).relPath,
      title: noteTitle(content, path),
      excerpt: content.slice(0, 180),
      mtime: ctime,
    }))

/** Simulates the knowledge base. Saved notes last until the page reloads. */
export const fakeKnowledge: HostService<"knowledge"> = {
  vault: () => vault,
  tree: () => ({ ...vault, entries: readTree() }),
  read(payload) {
    const { content, ctime } = find(payload.relPath)
    return { ...pathsOf(payload.relPath), content, readOnly: false, size: content.length, mtime: ctime }
  },
  write({ relPath, content }) {
    // The order of the spreads matters: a stored creation time replaces the current one, and the
    // new content replaces the stored one. For a new note the middle spread adds nothing.
    notes.set(inside(relPath), { ctime: Date.now(), ...notes.get(inside(relPath)), content })
    return pathsOf(relPath)
  },
  delete({ relPath }) {
    // Called only for its error when the note doesn't exist.
    find(relPath)
    notes.delete(inside(relPath))
    return { success: true }
  },
  ingest({ title, content, category = `${localRoot}/未分类` }) {
    // Refuses two dots anywhere in the category, even inside a folder's name.
    if (category.includes("..")) throw new Error("outsideVault")
    // Whitespace in the title becomes hyphens in the file name: " Office  move " gives
    // "Office-move.md". The heading keeps the title as it came, and an equal path overwrites the
    // earlier note.
    const relPath = `${category}/${title.trim().replace(/\s+/g, "-")}.md`
    notes.set(inside(relPath), { content: `# ${title}\n\n${content}\n`, ctime: Date.now() })
    return pathsOf(relPath)
  },
  search: ({ query }) => ({ ...vault, results: search(query) }),
  // Gives one list of results per query, in the order of the queries.
  searchAll: ({ queries }) => ({ ...vault, results: queries.map(search) }),
}
