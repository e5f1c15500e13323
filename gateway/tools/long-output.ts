import { appendFileSync, mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"

const longestBeginning = 4 * 1024
const longestEnd = 20 * 1024
const longestFile = 10 * 1024 * 1024

/** Keeps the beginning and the end of what a command prints. All of it goes into a file, once that is more. */
export function collectOutput() {
  let beginning = ""
  let end = ""
  let length = 0
  let file: string | undefined

  return {
    add(text: string) {
      end += text
      beginning += text.slice(0, longestBeginning - beginning.length)
      length += text.length
      if (length <= longestEnd) return
      try {
        const isNew = !file
        file ??= join(mkdtempSync(join(tmpdir(), "output-")), "output.txt")
        if (length <= longestFile) appendFileSync(file, isNew ? end : text)
      } catch {
        // A full disk is no reason to end the command.
      }
      end = end.slice(-longestEnd)
    },
    end: (longest: number) => end.slice(-longest),
    /** What the model gets. */
    whole(asShown: (text: string) => string) {
      if (length <= longestEnd) return asShown(end)
      const rest = file ? ` The whole output can be searched and read in ${file}` : ""
      return `${asShown(beginning)}\n[… The middle is left out.${rest} …]\n${asShown(end)}`
    },
  }
}
