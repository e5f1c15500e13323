import { describe, expect, test } from "vitest"
import { defaultWorkspacePath } from "../../common/shared-settings.ts"
import {
  isDefaultWorkspace,
  normalizeWorkspacePath,
  normalizeWorkspaceSettings,
  resolveChatCwd,
  sessionWorkspacePath,
  withoutWorkspace,
} from "./workspace.ts"
import { workspaceLabel } from "./workspace-label.ts"

test.each([
  ["  /Users/me/proj///  ", "/Users/me/proj"],
  ["\\\\", "/"],
  ["C:\\\\", "C:\\"],
  ["c://", "c:/"],
  ["C:\\Work\\", "C:\\Work"],
  ["  ", null],
  [7, null],
])("the path %j is normalised to %j", (path, normal) => {
  expect(normalizeWorkspacePath(path)).toBe(normal)
})

test.each([
  ["~/.brantlix/workspace/", true],
  ["/home/bob/.brantlix/workspace", true],
  ["C:\\Users\\Bob\\.BRANTLIX\\Workspace", true],
  ["/opt/.brantlix/workspace", false],
  [null, false],
])("%j is the default workspace: %j", (path, expected) => {
  expect(isDefaultWorkspace(path)).toBe(expected)
})

describe("workspace settings", () => {
  test("list the chat's folder first, without duplicates, and at most ten folders", () => {
    const recent = ["/b", "/a/", ...Array.from({ length: 15 }, (_, i) => `/more/${i}`)]
    const settings = normalizeWorkspaceSettings("/a", recent, { "/a/": "One", "/a": "Two", "/b": 3 })
    expect(settings.recentWorkspacePaths).toHaveLength(10)
    expect(settings.recentWorkspacePaths.slice(0, 3)).toEqual(["/a", "/b", "/more/0"])
    expect(settings.workspaceLabels).toEqual({ "/a": "One" })
  })

  test("fall back to the default folder when the chat's folder is removed", () => {
    const settings = {
      chatWorkspacePath: "/x",
      recentWorkspacePaths: ["/x", "/y"],
      workspaceLabels: { "/x/": "X", "/y": "Y" },
    }
    expect(withoutWorkspace(settings, "/x/")).toEqual({
      chatWorkspacePath: defaultWorkspacePath,
      recentWorkspacePaths: [defaultWorkspacePath, "/y"],
      workspaceLabels: { "/y": "Y" },
    })
    expect(withoutWorkspace(settings, defaultWorkspacePath)).toBeNull()
  })
})

test.each([
  ["/a/proj", {}, ["/a/proj", "/b/proj"], "proj"],
  ["/b/proj", {}, ["/a/proj", "/b/proj"], "proj1"],
  ["/a/proj", { "/c": "proj" }, ["/a/proj", "/b/proj", "/c"], "proj1"],
  ["/b/proj", { "/c": "proj1" }, ["/a/proj", "/b/proj", "/c"], "proj2"],
  ["/a/proj", { "/a/proj": " Mine " }, [], "Mine"],
  ["C:\\Work\\site", {}, [], "site"],
  ["~/.brantlix/workspace", {}, [], "Default workspace"],
])("the workspace %s has a unique label", (path, labels, known, label) => {
  expect(workspaceLabel(path, "Default workspace", labels, known)).toBe(label)
})

describe("the folder of a chat", () => {
  const globalWorkspace = "/global/"
  test.each([
    [{ workspacePath: "/own/" }, { cwd: "/own", source: "session", readOnly: true }, "/own"],
    [{ createdLocally: true }, { cwd: "/global", source: "global", readOnly: false }, "/global"],
    [{}, { cwd: defaultWorkspacePath, source: "default", readOnly: true }, defaultWorkspacePath],
  ])("is resolved from the session %j", (session, cwd, path) => {
    expect(resolveChatCwd({ session, globalWorkspace })).toEqual(cwd)
    expect(sessionWorkspacePath(session, globalWorkspace)).toBe(path)
  })

  test("is the default one without a session or a chosen folder", () => {
    expect(resolveChatCwd({ defaultWorkspace: "/d" })).toEqual({
      cwd: "/d",
      source: "default",
      readOnly: false,
    })
  })
})
