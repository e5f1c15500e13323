import { chmod, mkdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import { realTarget } from "./paths.ts"

/** Reads a text to be changed. A file in another encoding is refused: writing it back would ruin it. */
export async function readText(path: string): Promise<string> {
  const bytes = await readFile(path)
  try {
    return new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    throw new Error(`${path} is not a UTF-8 text`)
  }
}

/** Replaces a file as a whole and keeps its mode unless another is given. Links stay links: the file that they lead to is written. */
export async function replaceFile(path: string, content: string | Buffer, mode?: number) {
  const target = realTarget(path)
  await mkdir(dirname(target), { recursive: true })
  const found = await stat(target).catch(() => undefined)
  mode ??= found && found.mode & 0o7777
  const temporary = `${target}.${process.pid}.tmp`
  try {
    await writeFile(temporary, content)
    if (mode !== undefined) await chmod(temporary, mode)
    await rename(temporary, target)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
}

/** The line ending that new lines of a text should have. */
export const lineEnding = (text: string) => (/\r?\n/.exec(text)?.[0] === "\r\n" ? "\r\n" : "\n")
