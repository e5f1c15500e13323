import { createReadStream } from "node:fs"

/**
 * The lines of a file, one at a time. Only line feeds divide them: a record may hold other characters that count
 * as line ends elsewhere.
 */
export async function* transcriptLines(path: string): AsyncGenerator<string> {
  let begun: string[] = []
  for await (const chunk of createReadStream(path, { encoding: "utf8" })) {
    const [first, ...others] = (chunk as string).split("\n")
    begun.push(first!)
    if (!others.length) continue
    yield begun.join("")
    begun = [others.pop()!]
    yield* others
  }
  yield begun.join("")
}
