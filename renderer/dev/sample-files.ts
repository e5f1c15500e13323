import { endlessPdf, samplePdf } from "./sample-pdf.ts"
import { sampleTexts } from "./sample-texts.ts"

type Content = string | Uint8Array

const key = "x".repeat(32)
/** Encrypts a PDF so that no password fits, not even an empty one. */
const encryption = `/ID[(a)(a)]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O(${key})/U(${key})>>`

const css = `.pricing {
  display: grid;
  grid-template-columns: repeat(auto-fit, minmax(220px, 1fr));
  gap: 16px;
}
`

const plan = `---
owner: Anna
---
# Launch of the new site

The new pages go live on **Thursday, 12 March, at 07:00**, before the [shop](https://example.org/) opens.

![The logo](../images/logo.svg)

## Before that

- [x] The pricing table reads well on a phone
- [x] Old addresses lead to the new pages
- [ ] Photos of the new workshop

## On the day

1. Put the notice on the old site.
2. Run \`npm run deploy\`.

| Question | Who |
|---|---|
| Texts and photos | Anna |
| Prices | Marek |
`

const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="120"><rect width="320" height="120" rx="16" fill="#1565c0"/><text x="160" y="74" font-family="sans-serif" font-size="40" fill="white" text-anchor="middle">Studio Nord</text></svg>`

async function visits(): Promise<Uint8Array> {
  const { utils, write } = await import("@e965/xlsx")
  const workbook = utils.book_new()
  const days = Array.from({ length: 450 }, (_, day) => [
    new Date(Date.UTC(2026, 0, 1 + day)),
    1000 + ((day * 7919) % 900),
    (day % 37) / 7,
    day % 7 === 0,
  ])
  const rows = [["Day", "Visits", "Pages each", "Campaign"], ...days]
  utils.book_append_sheet(workbook, utils.aoa_to_sheet(rows, { UTC: true }), "Visits")
  utils.book_append_sheet(workbook, utils.aoa_to_sheet([]), "Plans")
  return new Uint8Array(write(workbook, { type: "array", bookType: "xlsx" }))
}

/** A small project with a file of each type, and corrupt ones. */
export const sampleFiles: Record<string, () => Content | Promise<Content>> = {
  "content/about.md": () => "# About us\n\nWe build **chairs**.\n",
  "content/long.md": () => `${sampleTexts.join("\n\n")}\n\n`.repeat(200),
  "docs/archive/2025.md": () => "# 2025\n",
  "docs/launch-plan.md": () => plan,
  "docs/offer.docx": () => "PK",
  "docs/style-guide.pdf": () => samplePdf(["Colours", "Type", "Pictures"]),
  "docs/visits-2026.xlsx": visits,
  "images/film.mp4": () => "",
  "images/logo.svg": () => logo,
  "notes/latin.txt": () => new Uint8Array([71, 114, 252, 223, 101]),
  "notes/windows.txt": () => "\uFEFFone\r\ntwo\r\nthree\r\n",
  "pages/index.html": () => "<h1>Hello</h1>",
  "problems/damaged.pdf": () => samplePdf(["Lost"]).slice(0, 60),
  "problems/damaged.png": () => "PNG",
  "problems/damaged.xlsx": () => new Uint8Array(3000),
  "problems/endless.pdf": endlessPdf,
  "problems/locked.pdf": () => samplePdf(["Secret"]).replace("/Root", `${encryption}/Root`),
  "problems/program.bin": () => "\0\0",
  "styles/pricing.css": () => css,
  "package.json": () => `{\n  "name": "site-redesign"\n}\n`,
}
