import { readdirSync, symlinkSync } from "node:fs"
import type { ServerResponse } from "node:http"
import { afterAll, expect, test } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { startSkillServer } from "../testing/skill-server.ts"
import { type ZippedFile, zip } from "../testing/zip.ts"
import { createEntryCheck } from "./check-entry.ts"
import { installSkillArchive, type SkillArtifact } from "./install-archive.ts"

const home = temporaryHome()
const server = await startSkillServer()
afterAll(() => server.close())

const skillsDir = ".brantlix/skills"
const skillFile = { name: "SKILL.md", content: "new" }
const installed = { provider: "lumarix", slug: "report", version: "1.0.0" }
const everything = () => readdirSync(home.path(), { recursive: true }).sort()

async function offer(files: ZippedFile[], claimedSize?: number): Promise<SkillArtifact> {
  return server.offer("report", "2.0.0", await zip(files, claimedSize))
}

test.each([
  ["at the top", [skillFile]],
  [
    "in one folder",
    [
      { name: "report-2/SKILL.md", content: "new" },
      { name: "report-2/run.sh", mode: 0o104777 },
    ],
  ],
])("an archive with its SKILL.md %s replaces the old version", async (_where, files) => {
  home.write(`${skillsDir}/report/SKILL.md`, "old")
  home.write(`${skillsDir}/report/.tessro-origin.json`, installed)
  const artifact = { ...(await offer(files)), slug: " Report " }
  expect(await installSkillArchive(artifact)).toEqual({
    baseDir: home.path(skillsDir, "report"),
    sha256: artifact.sha256,
  })
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("new")
  expect(home.readJson(`${skillsDir}/report/.tessro-origin.json`)).toMatchObject({
    ...installed,
    version: "2.0.0",
    sha256: artifact.sha256,
  })
  expect(readdirSync(home.path(skillsDir))).toEqual(["report"])
})

const many = Array.from({ length: 2001 }, (_, index) => ({ name: `files/${index}` }))
const large = "x".repeat(20 * 1024 * 1024)
const link = { name: "passwords", content: "/etc/passwd", mode: 0o120777 }

test.each<[string, ZippedFile[], string, number?]>([
  ["a path out of the folder", [skillFile, { name: "../evil" }], "Skill archive contains an unsafe path"],
  [
    "a path out of the folder with backslashes",
    [skillFile, { name: "a\\..\\..\\evil" }],
    "Skill archive contains an unsafe path",
  ],
  ["an absolute path", [skillFile, { name: "/tmp/evil" }], "Skill archive contains an unsafe path"],
  ["a symlink", [skillFile, link], "Skill archive contains a symbolic link"],
  ["too many files", [skillFile, ...many], "Skill archive contains too many files"],
  ["a large file", [skillFile, { name: "large", content: `${large}x` }], "Skill archive file is too large"],
  ["a wrong size", [skillFile], "Skill archive is damaged", 1],
  ["two skills", [skillFile, { name: "other/SKILL.md" }], "Skill archive must contain one SKILL.md root"],
  ["a skill two folders down", [{ name: "a/b/SKILL.md" }], "Skill archive must contain one SKILL.md root"],
])("installing an archive with %s fails and changes nothing", async (_what, files, message, claimedSize) => {
  home.write(`${skillsDir}/report/SKILL.md`, "old")
  home.write(`${skillsDir}/report/.tessro-origin.json`, installed)
  const before = everything()
  await expect(installSkillArchive(await offer(files, claimedSize))).rejects.toThrow(message)
  expect(everything()).toEqual(before)
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("old")
})

test("a downloaded skill can't mark itself as preinstalled", async () => {
  const mark = { name: ".tessro-preinstalled.json", content: `{"slug": "report", "version": "1"}` }
  await installSkillArchive(await offer([skillFile, mark]))
  expect(readdirSync(home.path(skillsDir, "report")).sort()).toEqual([".tessro-origin.json", "SKILL.md"])
})

test("an archive with more than 200 MiB of files is rejected", () => {
  const check = createEntryCheck()
  const add = (name: string) => check({ name, size: large.length, mode: 0 })
  for (const { name } of many.slice(0, 10)) add(name)
  expect(() => add("one-more")).toThrow("Skill archive extracted size is too large")
})

test.each<[string, SkillArtifact]>([
  ["Skill slug is invalid", { slug: "../report" }],
  ["Skill slug is invalid", { slug: "r" }],
  ["Skill artifact metadata is incomplete", { sha256: "" }],
  ["Skill requires Tessro 1.10.0 or newer", { minTessroVersion: "1.10.0" }],
  ["Skill compatibility metadata is invalid", { minTessroVersion: "soon" }],
  ["Skill archive size mismatch", { archiveSize: 5 }],
  ["Skill archive checksum mismatch", { sha256: "0".repeat(64) }],
  ["Skill download failed (404)", { archiveUrl: `${server.url}/gone` }],
])("installing an archive fails: %s", async (message, changes) => {
  const artifact = { ...(await offer([skillFile])), ...changes }
  await expect(installSkillArchive(artifact, { appVersion: "1.9.9" })).rejects.toThrow(message)
  expect(everything()).toEqual([])
})

const chunk = Buffer.alloc(1024 * 1024)
const neverEnd = (response: ServerResponse): unknown => {
  while (response.write(chunk));
  return response.once("drain", () => neverEnd(response))
}

test.each<[string, string, (response: ServerResponse) => unknown]>([
  ["that stops", "Skill download timed out", response => response.write("PK")],
  ["that never begins", "Skill download timed out", () => {}],
  ["that never ends", "Skill archive size is invalid", neverEnd],
  [
    "that is announced as too large",
    "Skill archive size is invalid",
    response => response.writeHead(200, { "content-length": "52428801" }).flushHeaders(),
  ],
])("a download %s is aborted", async (_, message, respond) => {
  const artifact = await offer([skillFile])
  server.reply("/archives/report-2.0.0.zip", response => void respond(response))
  const idleTimeoutMs = message.includes("timed out") ? 100 : undefined
  await expect(installSkillArchive(artifact, { idleTimeoutMs })).rejects.toThrow(message)
  expect(everything()).toEqual([])
})

test("a skill of the user's own isn't replaced, and neither is a symlink", async () => {
  home.write(`${skillsDir}/report/SKILL.md`, "my own")
  const artifact = await offer([skillFile])
  await expect(installSkillArchive(artifact)).rejects.toThrow(
    "You have a skill of your own called report. Rename its folder first.",
  )
  symlinkSync(home.path(skillsDir, "report"), home.path(skillsDir, "linked"))
  await expect(installSkillArchive({ ...artifact, slug: "linked" })).rejects.toThrow(
    "Existing skill path is a symbolic link",
  )
  expect(home.read(`${skillsDir}/report/SKILL.md`)).toBe("my own")
  expect(readdirSync(home.path(skillsDir)).sort()).toEqual(["linked", "report"])
})
