import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { AcpMarkdown } from "../../acp/transcript/markdown.tsx"

test.each([
  ["quotes", `${">".repeat(4000)} the end`],
  ["a formula", `$${"{".repeat(10_000)}x${"}".repeat(10_000)}$ the end`],
])("a reply of %s within each other doesn't bring the page down", (_name, text) => {
  expect(renderToStaticMarkup(<AcpMarkdown text={text} />)).toContain("the end")
})
