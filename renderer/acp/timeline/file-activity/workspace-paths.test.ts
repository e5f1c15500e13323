import { expect, test } from "vitest"
import { resolveWorkspacePathContext, toWorkspaceRelativePath } from "./workspace-paths.ts"

const windows = ["C:\\Work\\Proj", "C:\\Work\\Proj\\app"] as const
const share = ["\\\\srv\\share\\Proj", "\\\\SRV\\Share\\proj"] as const
const posix = ["/home/u/proj", "/home/u/proj", "~/proj/"] as const

test.each([
  [windows, "src\\main.c", "app/src/main.c"],
  [windows, "C:/work/proj/README.md", "README.md"],
  [windows, "D:\\other.txt", undefined],
  [windows, "..\\..\\x", undefined],
  [windows, "/etc/passwd", undefined],
  [windows, "\\Work\\Proj\\a.txt", undefined],
  [windows, "C:notes.txt", undefined],
  [windows, "C:\\Work\\Proj", undefined],
  [windows, "C:\\Work\\Project\\a.txt", undefined],
  [share, "//srv/share/PROJ/a.txt", "a.txt"],
  [share, "\\\\srv\\other\\Proj\\a.txt", undefined],
  [posix, " ~/proj/a/b.txt ", "a/b.txt"],
  [posix, "~/project/b.txt", undefined],
  [posix, "~/proj/../x", undefined],
  [posix, "src/../a.txt", "a.txt"],
  [posix, "/home/u/proj/../x", undefined],
  [posix, "/home/U/proj/x", undefined],
  [posix, "C:\\x", undefined],
])(
  "in the workspace %j, the path %s becomes relative or is rejected",
  ([root, cwd, alias]: readonly [string, string, string?], path, expected) => {
    expect(toWorkspaceRelativePath(path, resolveWorkspacePathContext(root, cwd, alias)!)).toBe(expected)
  },
)

test("there is no workspace if the working directory is relative or outside of it", () => {
  expect(resolveWorkspacePathContext("/w", "/other")).toBeUndefined()
  expect(resolveWorkspacePathContext("/w", "C:\\w")).toBeUndefined()
  expect(resolveWorkspacePathContext("w", "w")).toBeUndefined()
})
