import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { app } from "../../shell/fake-shell.ts"
import { createLogsHostService } from "../features/desktop/logs.ts"
import { formatLogLine } from "./log-line.ts"
import { createLogger, logger } from "./logger.ts"

beforeEach(() => {
  for (const level of ["debug", "info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue()
  app.setPath("userData", mkdtempSync(join(tmpdir(), "logger-")))
})

const circle: Record<string, unknown> = {}
circle.self = circle
const error = new Error("broken")

test.each([
  [[], ""],
  [[error], ` broken\n${error.stack}`],
  [[{ a: [1] }, null], ' {\n  "a": [\n    1\n  ]\n} null'],
  [["text", undefined, 7n], " text undefined 7"],
  [["\x1b]52;c;bHM=\x07.md"], " \\u{1b}]52;c;bHM=\\u{7}.md"],
  [[circle], " [object Object]"],
  [[Object.create(null, { toJSON: { value: () => undefined } })], " [object Object]"],
])("a log line contains the values %o", (values, text) => {
  const time = new Date("2026-03-04T05:06:07.089Z")
  expect(formatLogLine("warn", "Hello", values, time)).toBe(`[2026-03-04T05:06:07.089Z] [WARN ] Hello${text}`)
})

test("the last 500 lines are kept in memory, and can be filtered by level", () => {
  const { debug, info, warn, error, getRecentLogs } = createLogger()
  for (let number = 1; number <= 600; number++) info(`line ${number}.`)
  expect(getRecentLogs()).toHaveLength(500)
  expect(getRecentLogs()[0]).toContain("line 101.")
  expect(getRecentLogs(10)[0]).toContain("line 591.")
  debug("d")
  warn("w")
  error("e")
  expect(getRecentLogs(0, 1).filter(line => line.includes("DEBUG"))).toEqual([])
  expect(getRecentLogs(0, 2)).toHaveLength(2)
  expect(getRecentLogs(0, 3)).toHaveLength(1)
})

test("the log file has each line once and in order, whether flushed or not", async () => {
  const log = createLogger()
  log.info("before the file")
  log.init()
  for (let number = 0; number < 25; number++) log.info(`line ${number}`)
  const written = () => readFileSync(log.getLogFilePath()!, "utf8")
  await expect.poll(written).toContain("line 24")
  for (let number = 25; number < 70; number++) log.info(`line ${number}`)
  await expect.poll(written).toContain("line 69")
  log.info("line 70")
  log.flushSync()

  expect(written()).toMatch(/^\n={80}\n\[.+\] === Tessro Session Start \(v.+\) ===\n={80}\n/)
  expect(written()).not.toContain("before the file")
  const numbers = Array.from(written().matchAll(/line (\d+)\n/g), match => Number(match[1]))
  expect(numbers).toEqual(Array.from({ length: 71 }, (_, number) => number))
})

test("log files are readable only by their owner, including older ones", async () => {
  const folder = join(app.getPath("userData"), "logs")
  mkdirSync(folder)
  writeFileSync(join(folder, "tessro-2020-01-01.log"), "", { mode: 0o644 })
  const modes = () => readdirSync(folder).map(name => statSync(join(folder, name)).mode & 0o777)
  const log = createLogger()
  log.init()
  await expect.poll(modes).toEqual([0o600, 0o600])
  // The log file is created again after somebody has removed it.
  rmSync(log.getLogFilePath()!)
  log.info("on")
  log.flushSync()
  expect(modes()).toEqual([0o600, 0o600])
})

test("a packaged build logs no debug lines", () => {
  app.isPackaged = true
  const log = createLogger()
  log.init()
  log.debug("hidden")
  log.info("shown")
  expect(log.getRecentLogs()).toHaveLength(1)
})

test("the page can read log files, and no others", async () => {
  expect(await logger.readLogFile()).toBe("(No log file found)")
  const logs = createLogsHostService()
  await expect(logs.readFile({ path: "/tmp/a.log" })).rejects.toThrow("Invalid log file path")

  logger.init()
  const folder = logger.getLogDir()!
  writeFileSync(join(folder, "notes.txt"), "secret")
  writeFileSync(join(folder, "old.log"), "1\n2\n3\n")
  for (const path of [join(folder, "notes.txt"), join(folder, "..", "logs", "..", "x.log"), "", folder]) {
    await expect(logs.readFile({ path })).rejects.toThrow("Invalid log file path")
  }
  expect(await logs.readFile({ path: join(folder, "old.log"), tailLines: 2 })).toEqual({ content: "2\n3\n" })
  expect((await logs.listFiles()).files.map(file => file.name).sort()).toEqual(
    ["old.log", logger.getLogFilePath()!.split("/").at(-1)].sort(),
  )
  expect((await logs.recent({ tailLines: 2.7 })).content).toBe(`${"=".repeat(80)}\n`)
})
