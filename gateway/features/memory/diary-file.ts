import { replaceFile } from "../../core/files/replace-file.ts"
import { modeOf, readEditableText } from "../../tools/text-file.ts"
import { isAsRead, notesTarget, readText } from "../../tools/untrusted-text.ts"
import { emptyDiary, entriesIn } from "./diary.ts"
import { diaryFile } from "./memory-paths.ts"

export function readDiary(workspace: string) {
  const path = diaryFile(workspace)
  const content = readText(path)
  return { found: content !== undefined, path, content: content ?? "" }
}

/** Returns the days whose entries were backfilled. */
export function backfilledDays(workspace: string): Set<string | undefined> {
  const entries = entriesIn(readDiary(workspace).content)
  return new Set(entries.filter(({ isBackfilled }) => isBackfilled).map(({ day }) => day))
}

/** Changes the diary. If the user saves it in the meantime, `change` runs again on the new text. */
export function editDiary(workspace: string, change: (text: string) => string) {
  for (;;) {
    const path = notesTarget(diaryFile(workspace))
    const mode = modeOf(path)
    const before = mode === undefined ? undefined : readEditableText(path)
    const after = change(before || emptyDiary)
    if (after === (before || emptyDiary)) return
    if (replaceFile(path, after, { mode, mayReplace: target => isAsRead(target, path, before) })) return
  }
}
