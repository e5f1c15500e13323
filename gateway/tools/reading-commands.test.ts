import { spawnSync } from "node:child_process"
import { expect, test, vi } from "vitest"
import { onlyReads, readingShell } from "./reading-commands.ts"

test.each([
  `ls -la a/*.c 2>/dev/null; echo "--- b"; find b \\( -name '*.c' -o -size -2k \\) | head -50`,
  "cd b && cat * 2>&1 | grep -n 'x$\\|y;' || true",
  "sed -n '1,20p' a.txt",
  `pdftotext -f 2 -layout "Ng & Li (2019) - Bob's [α].pdf" - 2>/dev/null | sed -n '1,200p'`,
  "pdftotext Müller\\ 2019.pdf - && pdftotext b.pdf -",
  "pdfinfo 'a b.pdf' | grep Pages",
  `unzip -p "Bob's letter.docx" word/document.xml | sed -e 's/<\\/w:p>/\\n/g; s/<[^>]*>//g' | head`,
  "cut -d, -f2 a.csv | sort -t';' -k2,2 -rn | uniq -c",
  "file -bi a.csv b/*",
  "date; date -u -d 'next friday' '+%A, %F'",
  "sleep 60; tail -5 a.log",
  `# Which are there?\nls -la\n\ngrep -E "a{2,3}" b > /dev/null; echo "exit: $?"`,
  "find . -name '*.c' -print0 | xargs -0 grep -l b; find . -exec wc -l {} + -o -exec grep -l b {} \\;",
  "awk -F, '{print $1, \"x\", $NF}' a.csv b.csv | sort -t ',' -k2",
  "sed -n '1,20p; 90,$p' a.txt; sed 's/a/b/' a.txt",
  "tree -aL 2 -I node_modules; rg -n 'a b' -g '*.c'; jq -r '.a[]' b.json",
])("%s needs no permission", command => expect(onlyReads(command)).toBe(true))

test.each([
  "ls; rm x",
  "ls & rm x",
  "ls\nrm x",
  "ls > b",
  // Writes a file called `1b`.
  "ls 2>&1b",
  "cat < /dev/tcp/a.example/80",
  'ls "$(rm x)"',
  "ls {a,$(rm x)}",
  // Thirty of them in a row fill the memory.
  "echo {\\ ,x}{\\ ,x}",
  "sort -o b a",
  "sort -rob a",
  "sort *",
  "uniq a b",
  "file -bC -m a",
  "date -d now 01010000",
  // The folder can have two files with such names.
  "date -d 0*",
  "find . -delete",
  "find . -exec cat {} \\; -delete",
  "find . -exec cat {} \\; -exec rm {} +",
  "find . -exec cat + -delete \\;",
  // A file can be called `+`, which ends the arguments of `cat`.
  "find . -exec cat {} +* -delete \\;",
  'find . -ex"ec" rm {} +',
  // A file can be called `-delete`.
  "find *",
  // So can a folder.
  "cd -- -delete; find ~+",
  "sed -n '1,2p;w b' a",
  "sed -n 1,2p a -i",
  "sed s/a/b/ a -i",
  // Runs each line of `a`.
  "sed -ee a",
  // There can be a folder `/tmp/a;w b`.
  "sed /tmp/a*/p a",
  "awk '{print $1 > \"b\"}' a",
  "awk '{print $1}' /inet/tcp/0/a.example/80",
  // The home folder can be `/`.
  "awk '{print $1}' ~/inet/tcp/0/a.example/80",
  // Two files can be called `{print"a";system("sh b")}` and `a{system("sh b")}`.
  'awk {print\\"*\\"} a',
  "awk -F a* '{print $1}'",
  "find . | xargs rm",
  "find . | xargs -I{} sh -c {}",
  "rg --pre=./b a",
  // There can be a folder called `-fo=`, and below it `home/kim/backup.zst`: `zstd` would delete
  // `/home/kim/backup.zst`.
  "rg -nz a",
  "tree -o b",
  "cat a | sed 's/a/b/w c'",
  // Some versions take the slash in brackets for the end of the pattern.
  "cat a | sed 's/[/]/;s/]/w b/'",
  "cat a | sed 's/a\\\\/b/g;s/w c/d/'",
  // There can be a folder whose name ends with a backslash.
  "cat a | sed s/*'/b/g;s/w c/d/'",
  "unzip a.docx",
  "pdftotext a.pdf .bashrc",
  // The dash is the PDF here, and the text's place isn't named.
  "pdftotext -enc UTF-8 -",
  "pdftotext https://a.example/words -",
  "pdfinfo https://a.example/words",
  'pdftotext "$(rm x)" -',
])("%s needs permission", command => expect(onlyReads(command)).toBe(false))

test("letters need permission if the shell may take a backslash for a part of them", () => {
  const asks = (locale: string) => {
    vi.stubEnv("LC_ALL", locale)
    return !onlyReads("ls あ\\;rm x")
  }
  expect(["C", "de_DE.UTF-8", "zh_CN.GB18030", "zh_TW"].filter(asks)).toEqual(["zh_CN.GB18030", "zh_TW"])
})

test("a command that nests for ever is judged at once", () => {
  expect(onlyReads(`ls ${"$((<<a${a:".repeat(100)}`)).toBe(false)
  expect(onlyReads(`ls ${"{".repeat(100_000)}`)).toBe(true)
  expect(onlyReads(`find${" -exec ls".repeat(50_000)}`)).toBe(false)
  expect(onlyReads(`find${" -size -11".repeat(30)} -delete`)).toBe(false)
})

test.skipIf(process.platform === "win32")("sorting writes no temporary files", () => {
  const { shell, env, limits } = readingShell()
  const sortLines = (count: number) =>
    spawnSync(shell, ["-c", `${limits}seq ${count} | sort -rn | head -1`], { env, encoding: "utf8" })
  expect(sortLines(1e6).stdout).toBe("1000000\n")
  expect(sortLines(1e8).stderr).toContain("/dev/null")
})

test.skipIf(process.platform === "win32")("a program that crashes writes no core dump", () => {
  const { shell, env, limits } = readingShell()
  const script = `ulimit -Sc "$(ulimit -Hc)"; ${limits}ulimit -c`
  expect(spawnSync(shell, ["-c", script], { env, encoding: "utf8" }).stdout).toBe("0\n")
})
