import { expect, test } from "vitest"
import { imageSource } from "./image-source.ts"

test("a drawing inside a text is shown, unless it draws itself a billion times", () => {
  const urlOf = (groups: number) => {
    const parts = Array.from(
      { length: groups },
      (_, at) => `<g id="g${at + 1}">${`<use href="#g${at}"/>`.repeat(10)}</g>`,
    )
    return `data:image/svg+xml;base64,${btoa(`<svg><g id="g0"><path/></g>${parts.join("")}</svg>`)}`
  }
  expect(imageSource(urlOf(2))).toBe(urlOf(2))
  expect(imageSource(urlOf(9))).toBeUndefined()
  expect(imageSource("data:image/svg+xml;base64,%")).toBeUndefined()
})
