import { expect, test } from "vitest"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { treeKeyAction } from "./tree-keys.ts"
import { findNode, visibleRows } from "./visible-rows.ts"

const node = (relPath: string, children?: FileTreeNode[]): FileTreeNode => ({
  name: relPath.split("/").at(-1)!,
  relPath,
  absPath: `/w/${relPath}`,
  isDir: !!children,
  ...(children && { children }),
})
const root = node("", [
  node("docs", [node("docs/old", [node("docs/old/a.md")]), node("docs/b.md")]),
  node("docs.md"),
])
const rows = visibleRows(root, new Set(["docs"]))

test("collapsed folders hide their contents", () => {
  expect(rows.map(({ node, depth }) => [node.relPath, depth])).toEqual([
    ["docs", 0],
    ["docs/old", 1],
    ["docs/b.md", 1],
    ["docs.md", 0],
  ])
  expect(findNode(root, "docs/old/a.md")?.absPath).toBe("/w/docs/old/a.md")
  expect(findNode(root, "docs/gone.md")).toBeUndefined()
})

test.each<[place: number, key: string, step: object | undefined]>([
  [-1, "ArrowDown", { to: 0 }],
  [3, "ArrowDown", { to: 3 }],
  [0, "ArrowUp", { to: 0 }],
  [0, "End", { to: 3 }],
  [0, "ArrowRight", { to: 1 }],
  [1, "ArrowRight", { press: rows[1]!.node }],
  [2, "ArrowLeft", { to: 0 }],
  [0, "ArrowLeft", { press: rows[0]!.node }],
  [3, "ArrowLeft", {}],
  [2, "Enter", { press: rows[2]!.node }],
  [2, "a", undefined],
])("in the file tree, row %i handles the key %s", (place, key, step) => {
  expect(treeKeyAction(rows, place, key)).toEqual(step)
})
