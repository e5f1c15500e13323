import { afterEach, expect, test, vi } from "vitest"
import { splitDroppedFiles } from "./dropped-files.ts"

interface Dropped {
  name: string
  path?: string
  /** The path from the dropped folder on. */
  relative?: string
  isFolder?: boolean
}

function drop(platform: string, files: Dropped[], withItems = false) {
  vi.stubGlobal("window", { desktopBridge: { platform, getPathForFile: (file: Dropped) => file.path ?? "" } })
  const all = files.map(file => ({ ...file, path: file.path, webkitRelativePath: file.relative ?? "" }))
  const items = all.map(file => ({
    kind: "file",
    getAsFile: () => (file.isFolder ? null : file),
    webkitGetAsEntry: () => ({ name: file.name, isDirectory: file.isFolder ?? false }),
  }))
  const { pathFiles, bufferFiles } = splitDroppedFiles({
    files: all,
    items: withItems ? items : [],
  } as unknown as DataTransfer)
  return [...pathFiles, ...bufferFiles.map(({ name }) => `(${name})`)]
}

afterEach(() => {
  vi.unstubAllGlobals()
})

const inFolder = (name: string, root = "/home/a") => ({
  name,
  path: `${root}/pics/${name}`,
  relative: `pics/${name}`,
})

test.each<[string, string[], Dropped[]]>([
  ["a folder that is listed as its files", ["/home/a/pics"], [inFolder("1.png"), inFolder("2.png")]],
  [
    "files of two folders",
    ["/home/a/pics/1.png", "/home/b/pics/2.png"],
    [inFolder("1.png"), inFolder("2.png", "/home/b")],
  ],
  [
    "an image from a web page",
    ["/a.txt", "(web.png)"],
    [{ name: "web.png" }, { name: "a.txt", path: "/a.txt" }],
  ],
])("finds the paths of dropped files: %s", (_what, taken, files) =>
  expect(drop("linux", files)).toEqual(taken),
)

test("paths that differ in case and slashes are one file only on Windows", () => {
  const files = ["C:\\A.txt", "c:/a.txt"].map(path => ({ name: "a.txt", path }))
  expect(drop("win32", files)).toEqual(["C:\\A.txt"])
  expect(drop("linux", files)).toHaveLength(2)
})

test("a dropped folder whose entry has no path is found by its name", () => {
  expect(drop("linux", [{ name: "pics", path: "/home/a/pics", isFolder: true }], true)).toEqual([
    "/home/a/pics",
  ])
})
