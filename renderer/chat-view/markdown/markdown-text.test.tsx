import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { baseElements } from "./base-elements.tsx"
import { MarkdownView } from "./markdown-view.tsx"
import { replyPieces } from "./text-pieces.ts"

const render = (text: string, linkDefinitions?: string) =>
  renderToStaticMarkup(<MarkdownView text={text} linkDefinitions={linkDefinitions} elements={baseElements} />)

test.each([
  ["quotes", `${">".repeat(4000)} the end`],
  ["lists", `${"1. ".repeat(6000)} the end`],
  ["images", `${"![".repeat(3000)} the end ${"](http://a)".repeat(3000)}`],
  ["braces in a formula", `$${"{".repeat(10_000)}x${"}".repeat(10_000)}$ the end`],
  ["blanks in a formula", `$$x${" ".repeat(400_000)}x$$\n\nthe end`],
  ["signs in a formula", `$$${"x".repeat(400_000)}$$\n\nthe end`],
])("deeply nested %s don't crash the rendering of a reply", (_name, text) => {
  expect(render(text)).toContain("the end")
})

test.each([
  [
    "It costs **$5** now and **$6** later, or $10.",
    "It costs <strong>$5</strong> now and <strong>$6</strong> later, or $10.",
  ],
  ["Between $5–$10, and $HOME and $PATH", "Between $5–$10, and $HOME and $PATH"],
  ["De R$ 50 a R$ 100", "De R$ 50 a R$ 100"],
  ["De 5 $ à 10 $, 2 M$ ou 3 M$", "De 5 $ à 10 $, 2 M$ ou 3 M$"],
  ["Entre $ 5 y $ 6, o 5$/mes y 6$/mes", "Entre $ 5 y $ 6, o 5$/mes y 6$/mes"],
  ["50k$/an ou 60k$/an, 5$US et 6$US, 10万$、20万$", "50k$/an ou 60k$/an, 5$US et 6$US, 10万$、20万$"],
  ["\\( \\) is for formulas", "( ) is for formulas"],
  ["Sushi ($$), pizza ($$)", "Sushi ($$), pizza ($$)"],
  ["See \\[1\\] and \\[2, 3\\]", "See [1] and [2, 3]"],
  [
    "Sushi: $$\nT +1\nPizza: $$\n\nT +2\n\nBar $$",
    "Sushi: $$<br/>\nT +1<br/>\nPizza: $$</p>\n<p>T +2</p>\n<p>Bar $$",
  ],
  ["| Sushi | $$ |\n|---|---|\n| +1 | $$ |", "<td>$$</td>"],
  ["$$\nx\n\n- a", "<ul>\n<li>a</li>\n</ul>"],
  ["%1$s of %2$s, «$A» and «$B», $HOME/$NAME", "%1$s of %2$s, «$A» and «$B», $HOME/$NAME"],
  ["PATH=$PATH:$HOME/bin", "PATH=$PATH:$HOME/bin"],
  [`f($a,$b), \${a}\${b}, =$A1+$B1`, `f($a,$b), \${a}\${b}, =$A1+$B1`],
  ["$$name is the value of $name, not $$name", "$$name is the value of $name, not $$name"],
  ["\\[#12\\] in \\[1.0.2\\]", "[#12] in [1.0.2]"],
  ["It is old.[\\[1\\]](/a) So", 'It is old.<a href="/a">[1]</a> So'],
  [
    "- $$ is `sh`'s ID\n- b\n\nc",
    `<li>$$ is <code class="">sh</code>&#x27;s ID</li>\n<li>b</li>\n</ul>\n<p>c</p>`,
  ],
  ["From $1,000 see `$MAX`", 'From $1,000 see <code class="">$MAX</code>'],
])("%j contains no formula", (text, html) => {
  expect(render(text)).toContain(html)
})

test.each([
  ["**注意：**每天20~25℃，40~60%。", "<strong>注意：</strong>每天20~25℃，40~60%。"],
  ["Best regards,\n**Lena**\nBerlin", "Best regards,<br/>\n<strong>Lena</strong><br/>\nBerlin"],
  ["| a |\n|---|\n| b<br>c |", "<td>b<br/>\nc</td>"],
  ["见https://a.b/c，**点击**", "https://a.b/c</a>，<strong>点击</strong>"],
  ["见https://a.b/文档，**点击**", "https://a.b/文档</a>，<strong>点击</strong>"],
  ["[文](https://a.b/c)，官网(https://a.b/c)，谢", '<a href="https://a.b/c">https://a.b/c</a>)，谢'],
  ["支持*.jpg、*.png格式", "支持*.jpg、*.png格式"],
  ["在VS Code**设置 Python 环境**时", "Code<strong>设置 Python 环境</strong>时"],
  ["张**、李**，138****5678、139****1234", "张**、李**，138****5678、139****1234"],
  ["120*80*60 cm, 单价*(1+13%)*数量, *斜体*文字", "120*80*60 cm, 单价*(1+13%)*数量, <em>斜体</em>文字"],
  [`${"word ".repeat(14)}and\nmore`, "and\nmore"],
  ["f**k this s**t, x**2 + y**2, **so** @_a_", "f**k this s**t, x**2 + y**2, <strong>so</strong> @_a_"],
  ["1844**1615** **2**10 is 1024**", "1844<strong>1615</strong> <strong>2**10 is 1024</strong>"],
  ["~~No~~ yes", "<s>No</s> yes"],
  ["2. a\n5. b\n6. c", '<li>a</li>\n<li value="5">b</li>\n<li>c</li>'],
  ["3. März: Nein\n5. Mai: Ja", "<div>3. März: Nein</div>\n<div>5. Mai: Ja</div>"],
  ["24. prosince 1990.", "<div>24. prosince 1990.</div>"],
  ["1. Earth\n2. Mars: red", "<li>Earth</li>\n<li>Mars: red</li>"],
  ["- שלום.", '<ul dir="auto">'],
  [
    "| en | he |\n|---|---|\n| Hi! | **שלום** PC! |\n| 1 | 2 |",
    '<td dir="ltr">Hi!</td><td dir="rtl"><strong>',
  ],
  ["\\( P = \\$5 \\) and \\(r\\)", "\\$5</annotation>"],
  ["点$A$,$B$", ">B</annotation>"],
  ["\uFEFFLet $x$ be", ">x</annotation>"],
  ["Let $x =\ny$, then", "</span>, then</p>"],
  ["So \\[ x \\].\nis", "<p>is</p>"],
  ["It is $5\\$$", ">5\\$</annotation>"],
  ["```mathematica\nx^2\n```", '<code class="language-mathematica">x^2'],
  ["1. a\n   - b `c`:\n     \\[ x \\]\n     d\n2. e", "d</li>\n</ul>\n</li>\n<li>e</li>"],
  ["> \\[\n> x = 1\n> \\]", ">x = 1</annotation>"],
  ["1. $$\\begin{aligned}\n   x\n   \\end{aligned}$$.\n2. e", "</li>\n<li>e</li>"],
  ["$$\nx\n$$, where $x$ is", "<p>where <span>"],
  ["1. We get $$\n   x\n   $$\n\nThus $$\nx\n$$\nis", "<p>is</p>"],
  ["- $$x$$: `a`\n- `b` $$x$$\n\nc", "</li>\n</ul>\n<p>c</p>"],
  ["$$\\frac{1}{2}\nx$$ is", "<p>is</p>"],
  ["$$\na\n\nb\n$$\nThus $$c$$ is", "<p>Thus <span>"],
  ["1. So\n$$\nx\n+ y\n$$\n2. b", '</span>\n<ol start="2">'],
  ["$\\ce{H2O}$", '<mi mathvariant="normal">H</mi>'],
  ["$20% \\cdot \\text{unit_price}$", "<mtext>unit_price</mtext>"],
  ["$\\mbox{if}$", "<mtext>if</mtext>"],
  ["| p | n |\n|---|---|\n| $P(|x|>1)$ | 3 |", "<td>3</td>"],
  ["| p | n |\n|---|---|\n| `a` or $P(a_{1}|b)$ | 3 |", "<td>3</td>"],
  ["| p | n |\n|---|---|\n| $|\\psi\\rangle$ | 3 |", "<td>3</td>"],
  ["|a|b|c|d|e|\n|-|-|-|-|-|\n|$5|US$|5$|x|6$|", "<td>US$</td><td>5$</td><td>x</td><td>6$</td>"],
])("%j is rendered as its writer meant it", (text, html) => {
  expect(render(text)).toContain(html)
})

test.each([
  [
    "[Brandt]: No.\n[Keller]: Yes.\n[Brandt] laughs.",
    "[Brandt]: No.<br/>\n[Keller]: Yes.<br/>\n[Brandt] laughs.",
  ],
  ["7 to 4 ([City][1]) [2]\n\n[1]: /a", "7 to 4 (City [1]) [2]</p>\n<p>[1]: /a"],
  ["[the manual][help]:\n\n[help]: /a\n[faq]: /b", '<a href="/a">the manual</a>:'],
  [
    '[`City`][1], [1], [help][faq]\n\n[//]: # (No one)\n[faq]: /c\n[1]: http://a/b "City',
    '<a href="http://a/b" title="City"><code class="">City</code></a> [1], [1], <a href="/c">help</a></p>\n<p>[1]: <a href="http://a/b">http://a/b</a> &quot;City',
  ],
  ["[12:30]: Hi.\n[12:30]: Ask.me", "[12:30]: Hi.<br/>\n[12:30]: Ask.me"],
])("in the reply %j, references become links and other brackets stay text", (answer, html) => {
  expect(replyPieces(answer).map(({ text, linkDefinitions }) => render(text, linkDefinitions))).toEqual([
    `<div class="markdown"><p>${html}</p></div>`,
  ])
})

test.each([
  "```markdown\n# A\n```sh\nls\n```\nB\n```",
  "```md\n# A\n\n```\nsrc/\n```\n\nB\n```",
  "```js\na\n```\n\n```md\n# A\nB\n```",
])("%j is a code block up to its last line", code => {
  const answer = `${code}\n*Save* it.\n\n\`\`\`\nls\n\`\`\``
  const shown = replyPieces(answer).map(({ text }) => render(text))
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
  ["**With \\", "<strong>With</strong>"],
  ["2**10, f(**a) and **", "2**10, f(**a) and"],
  ["See [the manual](https://exam", "See the manual"],
])("%j shows no unfinished markup while it grows", (text, html) => {
  expect(renderToStaticMarkup(<MarkdownView text={text} elements={baseElements} isGrowing />)).toContain(
    `<p>${html}</p>`,
  )
})

test.each([
  "Then:\n$$\n\\frac{1",
  "1. Then:\n   $$\n   \\frac{1",
  "> Then:\n> $$\n> \\frac{1",
  "- $$\\frac{1",
  "- $$\n  \\frac{1\n  ",
])("%j isn't typeset while it grows", text => {
  const shown = renderToStaticMarkup(<MarkdownView text={text} elements={baseElements} isGrowing />)
  expect(shown).toContain(">\\frac{1</span>")
  expect(shown).not.toContain("katex")
})

test.each([
  "the $n$th",
  "$ x + 1 $",
  "The triangle $ ABC $",
  "In step 2 $ x = \\frac{1}{2} $",
  "3$\\times$4",
  "In step 1 \\( x = 5 \\)",
  "$$a$$5",
  '$w = "a"$, for $5',
  "$9, or \\(\\$9\\)",
  "The area:\n\\[ ABC \\]",
  "$$\nsin x\n$$",
])("%j contains one formula", text => {
  expect(render(text).split('class="katex"')).toHaveLength(2)
})

test("a command that one formula defines doesn't change the others", () => {
  render("$\\gdef\\frac#1#2{x}$")
  expect(render("$\\frac{1}{2}$")).toContain("<mfrac>")
})
