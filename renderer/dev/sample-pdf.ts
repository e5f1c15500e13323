/** Returns a PDF. Each of its pages has one line of text and a link. */
export function samplePdf(lines: string[]): string {
  const font = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
  const link =
    "<</Type/Annot/Subtype/Link/Rect[72 700 400 740]/Border[0 0 0]/A<</S/URI/URI(https://example.org/)>>>>"
  const pages = lines.flatMap((line, index) => {
    const stream = `BT /F1 22 Tf 72 710 Td (${line}) Tj ET`
    return [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents ${6 + index * 2} 0 R/Resources<</Font<</F1 3 0 R>>>>/Annots[4 0 R]>>`,
      `<</Length ${stream.length}>>\nstream\n${stream}\nendstream`,
    ]
  })
  const kids = lines.map((_, index) => `${5 + index * 2} 0 R`).join(" ")
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    `<</Type/Pages/Kids[${kids}]/Count ${lines.length}>>`,
    font,
    link,
    ...pages,
  ]
  return pdfOf(objects)
}

/** Returns a small PDF with 100,000 pages: each part of its list of pages names the next part ten times. */
export function endlessPdf(): string {
  const lists = [100_000, 10_000, 1000, 100, 10].map(
    (count, depth) => `<</Type/Pages/Count ${count}/Kids[${`${depth + 3} 0 R `.repeat(10)}]>>`,
  )
  return pdfOf(["<</Type/Catalog/Pages 2 0 R>>", ...lists, "<</Type/Page/Parent 6 0 R/MediaBox[0 0 9 9]>>"])
}

function pdfOf(objects: string[]): string {
  let text = "%PDF-1.4\n"
  const offsets = objects.map((object, index) => {
    const offset = text.length
    text += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(offset).padStart(10, "0")} 00000 n \n`
  })
  const tableOffset = text.length
  return `${text}xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join("")}trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${tableOffset}\n%%EOF`
}
