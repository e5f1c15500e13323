import { LanguageDescription, language } from "@codemirror/language"
import { languages } from "@codemirror/language-data"
import { EditorState } from "@codemirror/state"
import { expect, test } from "vitest"
import { languageOf } from "./language.ts"

const longest = "x".repeat(20_000)

test.each([
  ["many long lines", [`${longest}\n`.repeat(3)], true],
  ["an endless line at the end", [`a\n${longest}x`], false],
  ["an endless line among others", [`a\n${longest}x\nb\n`], false],
  ["an endless line in one of two texts", ["a", `${longest}x`], false],
])("%s: coloured or not", async (_, texts, isColoured) => {
  await LanguageDescription.matchFilename(languages, "a.json")!.load()
  const state = EditorState.create({ extensions: languageOf("a.json", ...texts) })
  expect(state.facet(language) !== null).toBe(isColoured)
})
