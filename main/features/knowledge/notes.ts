import { isUtf8 } from "node:buffer"
import { mkdir } from "node:fs/promises"
import { dirname } from "node:path"
import type { KnowledgeNote } from "../../../common/host/knowledge.ts"
import { localRoot, uncategorized, withHeading } from "../../../common/knowledge-notes.ts"
import { decodeText } from "../../core/files/decode-text.ts"
import { failure } from "./failure.ts"
import { moveToTrash } from "./move-to-trash.ts"
import { locateNote, maxNoteBytes, type NotePaths, noteFileName } from "./note-paths.ts"
import { isBehindLink, openInside } from "./open-inside.ts"
import { saveInPlace, saveNewFile } from "./save-text.ts"

export async function readNote(vault: string, path: unknown): Promise<KnowledgeNote> {
  const place = locateNote(vault, path)
  // What this returns gets into prompts and, with the next save, into the vault.
  await using note = await openInside(vault, place.absPath)
  const file = await note.stat()
  if (!file.isFile() || file.size > maxNoteBytes) throw failure("invalidNote")
  const bytes = await note.readFile()
  return {
    ...place,
    content: await decodeText(bytes),
    readOnly: !isUtf8(bytes),
    size: file.size,
    mtime: file.mtimeMs,
  }
}

export async function writeNote(vault: string, path: unknown, content: unknown): Promise<NotePaths> {
  if (typeof content !== "string") throw failure("invalidContent")
  if (Buffer.byteLength(content) > maxNoteBytes) throw failure("tooLarge")
  const place = locateNote(vault, path)
  // No folders are created behind a link either.
  if (await isBehindLink(vault, place.absPath)) throw failure("outsideVault")
  await mkdir(dirname(place.absPath), { recursive: true })
  await saveInPlace(vault, place.absPath, content)
  return place
}

export async function deleteNote(vault: string, path: unknown): Promise<void> {
  const { absPath } = locateNote(vault, path)
  // A link itself can be deleted, but no file of the same name behind one that has replaced the note's folder.
  if (await isBehindLink(vault, dirname(absPath))) throw failure("outsideVault")
  await moveToTrash(absPath)
}

const hasText = (value: unknown): value is string => typeof value === "string" && value.trim() !== ""

/** Adds a note, and never replaces an old one: the second one with the same title is called "Title-2.md". */
export async function addNote(vault: string, fields: Record<string, unknown>): Promise<NotePaths> {
  const { title, content, category } = fields
  if (!hasText(title)) throw failure("invalidTitle")
  if (!hasText(content)) throw failure("invalidContent")
  const folder = hasText(category) ? category : `${localRoot}/${uncategorized}`
  // A dot at the start of its name would hide the note.
  const name = noteFileName(title.replace(/^[\s.]+/, "")).replace(/\s+/g, "-")
  const wanted = locateNote(vault, `${folder}/${name}`)
  const text = `${withHeading(title.trim(), content.trim())}\n`
  // The page lists no notes behind a link, so the new one would seem to be lost.
  if (await isBehindLink(vault, dirname(wanted.absPath))) throw failure("outsideVault")
  await mkdir(dirname(wanted.absPath), { recursive: true })
  for (let number = 1; ; number++) {
    const place = number === 1 ? wanted : numbered(wanted, number)
    if (await saveNewFile(vault, place.absPath, text)) return place
  }
}

function numbered({ relPath, absPath }: NotePaths, number: number): NotePaths {
  const add = (path: string) => path.replace(/(?=\.md$)/i, `-${number}`)
  return { relPath: add(relPath), absPath: add(absPath) }
}
