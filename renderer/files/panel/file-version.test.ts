import { afterEach, expect, test, vi } from "vitest"
import { fakeHost } from "../../core/stores/testing/fake-host.ts"
import { buildPreviewFile } from "../open-modes.ts"
import { fileVersion } from "./file-version.ts"

afterEach(() => vi.unstubAllGlobals())

const report = `![1](chart.svg) ![2](<my map.svg> "Map") ![3](plan%20(1).svg) ![4][tree] ![5](https://web/x.svg) ![6](~/map.svg)

[tree]: sub/tree.svg`
const images = ["/w/chart.svg", "/w/my map.svg", "/w/plan (1).svg", "~/map.svg", "/w/sub/tree.svg"]
const page = `<link href=style.css?v=2><img src="my map.svg"><img src='data:,'><a href="https://web/" style="background: url(a.jpg)">`

test.each([
  ["/w/my report.md", report, ["/w/my report.md", ...images]],
  ["file:///w/my%20report.md", report, ["/w/my report.md", ...images]],
  ["/w/a.html", page, ["/w/a.html", "/w/style.css", "/w/my map.svg", "/w/a.jpg"]],
  ["/w/a.txt", report, ["/w/a.txt"]],
])("the version of %s is also that of the files that it shows", async (uri, content, paths) => {
  const host = fakeHost()
  Object.assign(host.responses, { "files.readText": { ok: true, content }, "files.stat": { ok: false } })
  const ref = { sessionKey: "agent:main:a", generation: 1, uri }
  await fileVersion({ ...buildPreviewFile(uri), attachmentFileRef: ref })
  expect(host.sent("files.stat")).toEqual(paths.map(path => ({ path })))
})
