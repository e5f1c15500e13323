import { readText } from "../../config/edit-file.ts"
import { replaceFile } from "../../config/write-file.ts"
import { modeOf, readText as readEditable } from "../../tools/text-file.ts"
import { emptyDiary } from "./diary.ts"
import { diaryFile } from "./places.ts"

export function readDiary(workspace: string) {
  const path = diaryFile(workspace)
  const content = readText(path)
  return { found: content !== undefined, path, content: content ?? "" }
}

/** What its owner saves in the meantime is read, and the change is made anew. */
export function editDiary(workspace: string, change: (text: string) => string) {
  const path = diaryFile(workspace)
  for (;;) {
    const mode = modeOf(path)
    const before = mode === undefined ? undefined : readEditable(path)
    const after = change(before || emptyDiary)
    if (after === (before || emptyDiary)) return
    if (replaceFile(path, after, { mode, mayReplace: () => readText(path) === before })) return
  }
}
