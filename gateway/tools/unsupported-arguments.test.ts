import { expect, test } from "vitest"
import { results, send, start } from "../testing/chat.ts"
import { unsupportedArguments } from "./unsupported-arguments.ts"

/** Arguments that models know from other tools. */
test.each<[tool: string, given: object, refused: string[]]>([
  ["read", { start_line: 5, endLine: 9 }, ["start_line", "endLine"]],
  ["read", { view_range: [5, 9] }, ["view_range"]],
  ["read", { start_line_one_indexed: 1, should_read_entire_file: true }, ["start_line_one_indexed"]],
  ["read", { encoding: "utf-8", show_line_numbers: true, one_line_summary: "line 5" }, []],
  ["list", { directory: "src", recursive: true, ignore: [] }, ["directory", "recursive"]],
  ["list", { recursive: false, depth: 1 }, []],
  ["search", { include: "*.ts", "-i": true, case_sensitive: false }, ["include", "-i", "case_sensitive"]],
  [
    "search",
    { include_pattern: "*.ts", is_regex: false, type: "py" },
    ["include_pattern", "is_regex", "type"],
  ],
  ["search", { case_sensitive: true, "-n": true, output_mode: "content", head_limit: 9 }, []],
  ["write", { mode: "append" }, ["mode"]],
  ["write", { mode: "overwrite", append: false, create_directories: true }, []],
  ["edit", { dryRun: true, replace_all: false }, ["dryRun"]],
  ["apply_patch", { workdir: "src", explanation: "" }, ["workdir"]],
  [
    "exec",
    { timeout: 1, workdir: "src", run_in_background: true },
    ["timeout", "workdir", "run_in_background"],
  ],
  ["exec", { timeout_ms: 1000, working_directory: "a" }, ["timeout_ms", "working_directory"]],
  [
    "exec",
    {
      description: "dir: a",
      is_background: false,
      requires_approval: true,
      security_risk: "LOW",
      workdir: ".",
    },
    [],
  ],
])("which arguments %s refuses of %j", (tool, given, refused) => {
  const messages = unsupportedArguments(tool, given as Record<string, unknown>, {})
  expect(messages.map(message => message.split(":")[0])).toEqual(refused)
})

test("a call with an unsupported argument isn't run, unless the argument is only a comment", async () => {
  const write = (input: object) => ({
    tool: { name: "write", input: { path: "a.txt", content: "a", ...input } },
  })
  const gateway = await start({ turns: [[write({ append: true }), write({ explanation: "Needed" })]] })
  await send(gateway, "Go")
  expect(results(gateway).map(({ isError, content }) => [isError, content[0].text])).toEqual([
    [true, "invalid arguments: append: write replaces the whole file: add to it with edit"],
    [false, expect.stringContaining("Wrote 1 bytes")],
  ])
})
