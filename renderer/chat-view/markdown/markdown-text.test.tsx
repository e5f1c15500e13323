import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { AcpMarkdown } from "../../acp/transcript/markdown.tsx"

test.each([
  ["quotes", `${">".repeat(4000)} the end`],
  ["lists", `${"1. ".repeat(6000)} the end`],
  ["pictures", `${"![".repeat(3000)} the end ${"](http://a)".repeat(3000)}`],
  ["a formula", `$${"{".repeat(10_000)}x${"}".repeat(10_000)}$ the end`],
])("a reply of %s within each other doesn't bring the page down", (_name, text) => {
  expect(renderToStaticMarkup(<AcpMarkdown text={text} />)).toContain("the end")
})
