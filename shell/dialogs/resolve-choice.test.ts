import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { resolveChoice } from "./resolve-choice.ts"

const home = mkdtempSync(join(tmpdir(), "choice-"))
const at = (path: string) => join(home, path)
mkdirSync(at("photos"))
for (const file of ["a.png", "b.png", "photos/c.png"]) writeFileSync(at(file), "")

test.each([
  ["files", { paths: ["a.png", "b.png"] }, { paths: [at("a.png"), at("b.png")] }],
  ["files", { paths: ["photos", "a.png"] }, { paths: [at("a.png")] }],
  ["files", { paths: ["photos"] }, { enter: at("photos") }],
  ["files", { folder: "photos/c.png" }, { paths: [at("photos/c.png")] }],
  ["folders", {}, { paths: [home] }],
  ["folders", { paths: ["photos"] }, { paths: [at("photos")] }],
  // A typed path, confirmed with the button instead of Enter.
  ["folders", { folder: at("photos") }, { paths: [at("photos")] }],
  ["folders", { folder: "nowhere" }, { missing: at("nowhere") }],
  ["save", { paths: ["new"] }, { paths: [at("new.png")] }],
  ["save", { paths: ["chart 2.5"] }, { paths: [at("chart 2.5.png")] }],
  ["save", { paths: [".hidden"] }, { paths: [at(".hidden.png")] }],
  ["save", { paths: ["plain."] }, { paths: [at("plain.")] }],
  ["save", { paths: ["a"] }, { existing: at("a.png") }],
  ["save", { paths: ["a.png"], replace: true }, { paths: [at("a.png")] }],
  ["save", { paths: ["photos"], extensions: ["*"] }, { enter: at("photos") }],
  ["save", { paths: ["nowhere/a.png"] }, { missing: at("nowhere") }],
  ["save", { folder: "photos", paths: ["a.png"] }, { paths: [at("photos/a.png")] }],
] as const)("a dialog of the kind %s resolves the choice %j", (mode, chosen, outcome) => {
  const choice = { kind: "choose" as const, folder: "", extensions: ["png"], paths: [], ...chosen }
  expect(resolveChoice(mode, home, choice as never)).toEqual(outcome)
})
