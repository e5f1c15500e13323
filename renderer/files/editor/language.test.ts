import { LanguageDescription, language } from "@codemirror/language"
import { languages } from "@codemirror/language-data"
import { EditorState } from "@codemirror/state"
import { expect, test } from "vitest"
import { languageOf } from "./language.ts"

const longest = "x".repeat(20_000)

test.each([
  ["lines just within the limit", [`${longest}\n`.repeat(3)], true],
  ["too long a line at the end", [`a\n${longest}x`], false],
  ["too long a line among others", [`a\n${longest}x\nb\n`], false],
  ["too long a line in one of two texts", ["a", `${longest}x`], false],
])(
  "syntax highlighting is on unless a text contains an extremely long line: %s",
  async (_, texts, isColored) => {
    await LanguageDescription.matchFilename(languages, "a.json")!.load()
    const state = EditorState.create({ extensions: languageOf("a.json", ...texts) })
    expect(state.facet(language) !== null).toBe(isColored)
  },
)
