import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { baseElements } from "./elements.tsx"
import { MarkdownView } from "./markdown-view.tsx"

const draw = (text: string) => renderToStaticMarkup(<MarkdownView text={text} elements={baseElements} />)

test.each([
  ["quotes", `${">".repeat(4000)} the end`],
  ["lists", `${"1. ".repeat(6000)} the end`],
  ["pictures", `${"![".repeat(3000)} the end ${"](http://a)".repeat(3000)}`],
  ["a formula", `$${"{".repeat(10_000)}x${"}".repeat(10_000)}$ the end`],
])("a reply of %s within each other doesn't bring the page down", (_name, text) => {
  expect(draw(text)).toContain("the end")
})

test.each([
  [
    "It costs **$5** now and **$6** later, or $10.",
    "It costs <strong>$5</strong> now and <strong>$6</strong> later, or $10.",
  ],
  ["Between $5–$10, and $HOME and $PATH", "Between $5–$10, and $HOME and $PATH"],
])("%j has no formula", (text, html) => {
  expect(draw(text)).toContain(html)
})

test.each(["the $n$th", "$ x + 1 $", "$$a$$5", "$\\alpha$, for $5"])("%j has one formula", text => {
  expect(draw(text).split('class="katex"')).toHaveLength(2)
})
