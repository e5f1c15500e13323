import { createReadStream } from "node:fs"

/**
 * Reads a file line by line. Only line feeds separate lines: records can contain characters that count as line ends
 * elsewhere, such as U+2028.
 */
export async function* transcriptLines(path: string): AsyncGenerator<string> {
  let pieces: string[] = []
  for await (const chunk of createReadStream(path, { encoding: "utf8" })) {
    const [first, ...others] = (chunk as string).split("\n")
    pieces.push(first!)
    if (!others.length) continue
    yield pieces.join("")
    pieces = [others.pop()!]
    yield* others
  }
  yield pieces.join("")
}
