import { constants, readFileSync, statSync } from "node:fs"
import { basename, dirname, isAbsolute, relative } from "node:path"
import { readTextIfExists } from "../core/files/edit-json-file.ts"
import { realTarget } from "../core/files/real-path.ts"
import { log } from "../core/log.ts"
import { maxShownBytes } from "./text-file.ts"

/*
 * Texts such as `AGENTS.md` and `MEMORY.md` are read and written without a question. If somebody else has made their
 * folder, one of them can be a link to a private key, or to `~/.bashrc`, which would run what is noted there.
 */

/** Matches texts, among them other programs' instructions (`.cursorrules`) and yadm's files (`SOUL.md##default`). */
const textName = /(\.mdc?|\.markdown|rules)(##[^/]*)?$/i

/**
 * Follows all links of a text. Returns undefined if they lead to something else. The caller uses the returned path, not
 * its own: in a shared folder, that can lead elsewhere a moment later.
 */
export function textTarget(path: string): string | undefined {
  const target = realTarget(path)
  // Shells run every file in a folder such as `~/.bashrc.d`, whatever its name.
  if (textName.test(target) && !dirname(target).endsWith(".d")) return target
  const place = relative(realTarget(dirname(path)), target)
  // In the text's own folder, any name will do, such as `docs/agents`. But hidden files can have passwords (`.env`).
  if (!isAbsolute(place) && !/(^|[\\/])\./.test(place)) return target
  return ignore(path)
}

const ignored = new Set<string>()

/** Logs once that a file is ignored. */
function ignore(path: string): undefined {
  if (!ignored.has(path)) log.error(`${path} is ignored: it is no ordinary text, or a link to something else`)
  ignored.add(path)
}

/** Follows no link and waits for no pipe: in a shared folder, a colleague can have put one there since the check. */
export const onlyFile = constants.O_NOFOLLOW | constants.O_NONBLOCK

/** Reads a text. Returns undefined if it is missing, or something else. */
export function readText(path: string): string | undefined {
  const target = textTarget(path)
  const info = target && statSync(target, { throwIfNoEntry: false })
  if (!info) return undefined
  // Reading a pipe would block all chats, and reading gigabytes would end the gateway.
  if (!info.isFile() || info.size > maxShownBytes) return ignore(path)
  return readFileSync(target, { encoding: "utf8", flag: onlyFile })
}

/** Follows all links of a file with an agent's notes, before a write. Throws if they lead to something else. */
export function notesTarget(path: string): string {
  const target = textTarget(path)
  if (!target) throw new Error(`${path} is a link to something other than a text in Markdown (.md)`)
  // Guests in messengers are told what these say.
  if (/^(AGENTS|SOUL|IDENTITY)\.md/i.test(basename(target)))
    throw new Error(`${path} is a link to instructions, where no notes belong`)
  const info = statSync(target, { throwIfNoEntry: false })
  if (info && (!info.isFile() || info.size > maxShownBytes)) throw new Error(`${path} is no ordinary text`)
  return target
}

/**
 * Whether the file that is about to be replaced is `file`, and still has the text that was read from there. In a shared
 * workspace, a colleague can have put a link in its place. Most USB sticks ignore case, and Linux may then name the
 * folder with other capitals.
 */
export const isAsRead = (target: string, file: string, text: string | undefined) =>
  realTarget(target).toLowerCase() === file.toLowerCase() && readTextIfExists(target) === text
