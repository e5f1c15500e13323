import { appendFileSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { addEntries, emptyDiary, entriesIn, isRepeated, removeEntries } from "./diary.ts"
import { editDiary } from "./diary-file.ts"

const days = (text: string) => entriesIn(text).map(({ day }) => day)

test("diary entries are sorted by day, newest first, even if their text has separators", () => {
  const text = "One\n---\n<!-- brantlix:dreaming:diary:end -->\nTwo"
  const diary = addEntries(emptyDiary, [
    { day: "2026-04-02", text },
    { day: "2026-04-04", text: "Later" },
    { day: "2026-04-01", text: "- Earlier", isBackfilled: true },
  ])
  expect(days(diary)).toEqual(["2026-04-04", "2026-04-02", "2026-04-01"])
  const { text: left, ...counts } = removeEntries(diary, ({ isBackfilled }) => isBackfilled)
  expect([days(left), counts]).toEqual([["2026-04-04", "2026-04-02"], { removed: 1, kept: 2 }])
})

test("adding and removing diary entries leaves the owner's own text unchanged", () => {
  const own = "My dreams\r\n\r\n-----\r\n*Sunday*\r\nI flew.\r\n ---\r\n*2026-04-01*\r\nRain"
  const entry = { day: "2026-04-02", text: "- Sun\n- Wind", isBackfilled: true }
  const changed = addEntries(own, [entry, { ...entry, day: "2026-03-01" }])
  expect(days(changed)).toEqual([undefined, "2026-04-02", "2026-04-01", "2026-03-01"])
  expect(changed).not.toMatch(/[^\r]\n/)
  expect(removeEntries(changed, ({ isBackfilled }) => isBackfilled).text.trim()).toBe(own)
  const added = `${addEntries(own, [{ ...entry, day: "2026-03-01" }])}And I sang.`
  expect(removeEntries(added, ({ isBackfilled }) => isBackfilled).text).toBe(`${own}\r\nAnd I sang.`)
  expect(removeEntries(own, isRepeated())).toEqual({ text: own, removed: 0, kept: 2 })
  expect(removeEntries(`${own}\r\n---\r\n*Sunday*\r\nI flew.`, isRepeated()).removed).toBe(1)
})

test("editDiary keeps what the owner saves in the meantime", () => {
  const folder = mkdtempSync(join(tmpdir(), "diary-"))
  const file = join(folder, "DREAMS.md")
  writeFileSync(file, "Mine\n")
  let times = 0
  editDiary(folder, text => {
    if (++times === 1) appendFileSync(file, "Mine too\n")
    return addEntries(text, [{ day: "2026-04-02", text: "Sun" }])
  })
  expect(readFileSync(file, "utf8")).toBe("Mine\nMine too\n---\n\n*2026-04-02*\n\nSun\n\n")
})
