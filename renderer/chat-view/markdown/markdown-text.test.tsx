import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { baseElements } from "./elements.tsx"
import { MarkdownView } from "./markdown-view.tsx"
import { answerPieces } from "./text-pieces.ts"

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
  ["De R$ 50 a R$ 100", "De R$ 50 a R$ 100"],
  ["From $1,000 see `$MAX`", 'From $1,000 see <code class="">$MAX</code>'],
])("%j has no formula", (text, html) => {
  expect(draw(text)).toContain(html)
})

test.each([
  ["**注意：**每天20~25℃，40~60%。", "<strong>注意：</strong>每天20~25℃，40~60%。"],
  ["Best regards,\n**Lena**\nBerlin", "Best regards,<br/>\n<strong>Lena</strong><br/>\nBerlin"],
  ["| a |\n|---|\n| b<br>c |", "<td>b<br/>\nc</td>"],
  ["见https://a.b/c，**点击**", "https://a.b/c</a>，<strong>点击</strong>"],
  ["[文](https://a.b/c)，官网(https://a.b/c)，谢", '<a href="https://a.b/c">https://a.b/c</a>)，谢'],
  ["支持*.jpg、*.png格式", "支持*.jpg、*.png格式"],
  [`${"word ".repeat(14)}and\nmore`, "and\nmore"],
  ["- שלום.", '<ul dir="auto">'],
  ["\\( P = \\$5 \\) and \\(r\\)", "\\$5</annotation>"],
])("%j reads as it was meant", (text, html) => {
  expect(draw(text)).toContain(html)
})

test.each([
  "```markdown\n# A\n```sh\nls\n```\nB\n```",
  "```md\n# A\n\n```\nsrc/\n```\n\nB\n```",
  "```js\na\n```\n\n```md\n# A\nB\n```",
])("%j is code up to its last line", code => {
  const answer = `${code}\n*Save* it.\n\n\`\`\`\nls\n\`\`\``
  const shown = answerPieces(answer).map(({ text }) => draw(text))
  expect(shown.join("")).toContain('B\n</code></pre>\n<p><em>Save</em> it.</p>\n<pre><code class="">ls')
})

test.each([
  ["It is **very *", "It is <strong>very</strong>"],
  ["Run `npm", 'Run <code class="">npm</code>'],
  ["See *Sleep and (**mem", "See <em>Sleep and (<strong>mem</strong></em>"],
  ["Not f(*a nor \\*", "Not f(*a nor *"],
  ["It costs $12 (or US$", "It costs $12 (or US"],
  ["**`a[0](b", '<strong><code class="">a[0](b</code></strong>'],
  ["Steps:\n- **", "Steps:"],
  ["2**10, f(**a) and **", "2**10, f(**a) and"],
  ["See [the manual](https://exam", "See the manual"],
])("%j shows no marks while it grows", (text, html) => {
  expect(renderToStaticMarkup(<MarkdownView text={text} elements={baseElements} isGrowing />)).toContain(
    `<p>${html}</p>`,
  )
})

test.each(["the $n$th", "$ x + 1 $", "$$a$$5", "$\\alpha$, for $5", "$9, or \\(\\$9\\)"])(
  "%j has one formula",
  text => {
    expect(draw(text).split('class="katex"')).toHaveLength(2)
  },
)
