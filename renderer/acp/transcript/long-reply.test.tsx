import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { textPieces } from "../../chat-view/markdown/text-pieces.ts"
import { AcpMarkdown } from "./markdown.tsx"

/** Renders a reply as the rows of a transcript do. */
function render(text: string, isGrowing: boolean): string {
  const pieces = textPieces(text)
  const last = pieces.findLastIndex(({ isNotes }) => !isNotes)
  return pieces
    .map((piece, index) =>
      renderToStaticMarkup(
        <AcpMarkdown
          text={piece.text}
          linkDefinitions={piece.linkDefinitions}
          isGrowing={isGrowing && index === last}
        />,
      ),
    )
    .join("")
    .replace(/<[^>]+>/g, "\n")
}

const count = (text: string, part: string) => text.split(part).length - 1

const reply = `The build stops[^Disk] while it writes[^log], see the [manual][help]:

\`\`\`
[ERROR]: disk is nearly full
[help]: no address
\`\`\`

[^disk]: There are 12 MB left.
[^unused]: Nobody asks for this.

The same happened last week[^disk], when the samples were copied to this machine. Delete the old ones with \`npm run clean\`, or [move them][help].

[help]: https://example.com/help "Help"

[^log]: The last lines of \`build.log\`.

Then start it again. It takes about ten minutes, and the machine is slow meanwhile.
`

test("a long reply with footnotes shows each line once, while streaming and afterwards", () => {
  const lines = [
    "[ERROR]: disk is nearly full",
    "[help]: no address",
    "12 MB left",
    "The last lines of",
    "Then start",
  ]
  for (let length = 1; length <= reply.length; length += 7) {
    const text = reply.slice(0, length)
    const shown = render(text, true)
    for (const line of lines) expect(count(shown, line), `${line} after ${length}`).toBe(count(text, line))
  }
  const whole = render(reply, false)
  for (const line of lines) expect(count(whole, line), line).toBe(1)
  expect(whole).toContain("The build stops¹ while it writes², see the")
  expect(whole).toContain("last week¹, when")
  expect(whole).not.toMatch(/example\.com|\[manual|\[move|\[\^|Nobody asks/)
  expect(whole.indexOf("12 MB left")).toBeGreaterThan(whole.indexOf("Then start"))
})

test.each([
  ["a task \\[x] is done, and the next one follows\n\nin *another* paragraph", "another"],
  ["\\[1] is the *first* source", "first"],
  ["the value of a\\[0", "the value of a[0"],
])("an escaped bracket in a growing reply isn't shown as a formula: %j", (text, shown) => {
  const html = renderToStaticMarkup(<AcpMarkdown text={text} isGrowing />)
  expect(html).toContain(shown)
  expect(html).not.toContain("font-mono")
})

test("an unfinished formula in a growing reply is shown as a formula", () => {
  const html = renderToStaticMarkup(<AcpMarkdown text={"So\n\n\\[ x \\in (0, 1] + y"} isGrowing />)
  expect(html).toContain('font-mono text-[12px] text-muted">x \\in (0, 1] + y')
})
