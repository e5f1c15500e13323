import { expect, test } from "vitest"
import { locateTranscriptFile, resolveTranscriptPath } from "./find-transcript.ts"

const key = "agent:main:one"
const inList = (entry: object) => ({
  sessions: [
    { key: "agent:main:other", id: "other" },
    { key, ...entry },
  ],
})
const byKey = (entry: unknown) => ({ [key]: entry })
const outside = { outside: "/elsewhere/abc.jsonl" }

test.each<[string, Record<string, unknown>, unknown, unknown]>([
  ["list: id", inList({ id: "abc" }), "/s/abc.jsonl", "/s/abc.jsonl"],
  ["list: file before path", inList({ path: "no", file: "abc" }), "/s/abc.jsonl", "/s/abc.jsonl"],
  [
    "list: full sessionFile",
    inList({ id: "abc", sessionFile: "/elsewhere/abc.jsonl" }),
    "/s/abc.jsonl",
    "/elsewhere/abc.jsonl",
  ],
  [
    "list: relative sessionFile hides absolutePath",
    inList({ id: "abc", sessionFile: "abc", absolutePath: "/elsewhere/abc.jsonl" }),
    "/s/abc.jsonl",
    "/s/abc.jsonl",
  ],
  [
    "list: with sessionKey instead of key",
    { sessions: [{ sessionKey: key, id: "abc" }] },
    "/s/abc.jsonl",
    "/s/abc.jsonl",
  ],
  ["by key: a name", byKey("abc.jsonl"), "/s/abc.jsonl", "/s/abc.jsonl"],
  ["by key: an id", byKey({ sessionId: "abc" }), "/s/abc.jsonl", "/s/abc.jsonl"],
  ["by key: a subfolder", byKey({ sessionFile: "sub/abc" }), "/s/sub/abc.jsonl", "/s/sub/abc.jsonl"],
  ["by key: a full path", byKey({ sessionFile: "/elsewhere/abc.jsonl" }), outside, "/elsewhere/abc.jsonl"],
  [
    "by key: a path out of the folder",
    byKey("../../elsewhere/abc"),
    { outside: "/elsewhere/abc.jsonl" },
    "/elsewhere/abc.jsonl",
  ],
  ["no entry", { sessions: [] }, undefined, undefined],
])("finds the transcript's path in the index: %s", (_name, index, guarded, reading) => {
  const found = resolveTranscriptPath(index, "/s", key)
  const path = found.ok
    ? found.resolvedSrcPath
    : found.failure.kind === "path-outside-scope"
      ? { outside: found.failure.resolvedPath }
      : undefined
  expect(path).toEqual(guarded)
  expect(locateTranscriptFile(key, "/s", index)).toBe(reading)
})

test("the related files of a transcript in a subfolder are expected there, too", () => {
  expect(resolveTranscriptPath(byKey("sub/abc"), "/s", key)).toMatchObject({
    sessionsDirAbs: "/s/sub",
    baseId: "abc",
  })
})
