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

test.each([
  [
    "It costs **$5** now and **$6** later, or $10.",
    "It costs <strong>$5</strong> now and <strong>$6</strong> later, or $10.",
  ],
  ["Between $5–$10, and $HOME and $PATH", "Between $5–$10, and $HOME and $PATH"],
])("%j has no formula", (text, html) => {
  expect(renderToStaticMarkup(<AcpMarkdown text={text} />)).toContain(html)
})

test.each(["the $n$th", "$ x + 1 $", "$$a$$5", "$\\alpha$, for $5"])("%j has one formula", text => {
  expect(renderToStaticMarkup(<AcpMarkdown text={text} />).split('class="katex"')).toHaveLength(2)
})
