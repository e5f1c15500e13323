/** The fake gateway's methods for the memory of an agent that "dreams". */

const hourMs = 3_600_000
/**
 * Set by "config.patch" and read by the status, so the switch on the page has a visible effect.
 */
let enabled = true
/**
 * Reported as the grounded signal count until "resetGroundedShortTerm" sets it to 0.
 */
let replayed = 18

/**
 * Entries are divided by "---" lines and headed by a date in italics. The last one carries an HTML
 * comment as a marker and holds a list instead of prose.
 */
const diary = `# Dreams

---

*December 31, 2026*

The supplier list kept coming back: Anna compares the net price first and the delivery time second. Two offers from November had lost their VAT number.

---

*December 30, 2026*

A quiet day. The weekly report is read on the phone, so short tables work better than long ones.

---

*December 29, 2026*

<!-- brantlix:dreaming:backfill -->

- The build was slow again on Monday morning
- The image cache is emptied on Sunday night
`

const signal = (path: string, startLine: number, totalSignalCount: number, snippet: string) => ({
  key: snippet.toLowerCase(),
  path,
  startLine,
  totalSignalCount,
  snippet,
})

/**
 * The cron text is only passed on, not evaluated: the next run is the given number of hours after
 * the moment of the call. While dreaming is off, a phase has neither a schedule nor a next run.
 */
const phase = (cron: string, hours: number) =>
  enabled ? { enabled, cron, nextRunAtMs: Date.now() + hours * hourMs } : { enabled }

/**
 * A function, so that every request sees the current switch, count and clock.
 */
const status = () => ({
  enabled,
  shortTermCount: 64,
  groundedSignalCount: replayed,
  totalSignalCount: 212,
  promotedToday: 3,
  shortTermEntries: [
    signal("memory/2026-12-30.md", 14, 9, "Invoices go out on the last working day, always as PDF."),
    signal("memory/2026-12-30.md", 31, 6, "The office printer needs A4 with 10 mm margins."),
    signal("memory/2026-12-28.md", 8, 4, "Quotes below 500 € need no second signature."),
  ],
  promotedEntries: [
    signal("MEMORY.md", 22, 4, "Reports are written in English, letters to customers in Portuguese."),
  ],
  phases: { light: phase("0 */2 * * *", 1), rem: phase("0 3 * * *", 14), deep: phase("30 3 * * *", 15) },
  storageMode: "separate",
  timezone: "Europe/Lisbon",
})

export const fakeDreams: Record<string, (params: unknown) => unknown> = {
  "doctor.memory.status": status,
  "doctor.memory.dreamDiary": () => ({
    found: true,
    path: "/home/you/.brantlix/workspace/DREAMS.md",
    content: diary,
  }),
  "doctor.memory.backfillDreamDiary": () => ({ written: 3 }),
  "doctor.memory.dedupeDreamDiary": () => ({ removedEntries: 0, keptEntries: 3 }),
  "doctor.memory.repairDreamingArtifacts": () => {
    // Throws on every call, which lets the page show a failed action.
    throw new Error("~/.brantlix/memory/signals.json can't be written: the disk is full.")
  },
  "doctor.memory.resetGroundedShortTerm": () => {
    // Kept before the reset, since the answer tells how many were removed: 18 the first time, 0
    // after that.
    const removedShortTermEntries = replayed
    replayed = 0
    return { removedShortTermEntries }
  },
  "doctor.memory.resetDreamDiary": () => ({ removedEntries: 1 }),
  "config.get": () => ({ hash: "1" }),
  "config.patch": params => {
    // The patch is searched as text, not parsed. It has to be compact JSON, as JSON.stringify
    // writes it without indentation; a space after the colon would count as off.
    enabled = (params as { raw: string }).raw.includes('"enabled":true')
    return { ok: true }
  },
}
