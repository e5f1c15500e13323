import { portableAddress } from "./object-urls.ts"
import { directionOf } from "./text-direction.ts"

/** Around a selection, these make it what it is. Of a cell or an item of a list only the words are meant. */
const surroundings = "a, code, em, h1, h2, h3, h4, h5, h6, ol, pre, s, strong, table, tbody, thead, tr, ul"
/** Controls and marks, and headings that are only spoken. */
const unreadable = "[aria-hidden=true], button, svg, .select-none, h2:empty"
/** Shows a text's own line breaks and indents, as a question's bubble does. */
const asTyped = ".whitespace-pre-wrap:not(pre)"
const paragraphs = "h1, h2, h3, h4, h5, h6, li, p, td, th"
const keptAttributes = new Set([
  "alt",
  "colspan",
  "height",
  "href",
  "rowspan",
  "src",
  "start",
  "value",
  "width",
])

/**
 * Copies what is selected without the page's look. The browser would note it at each element, and a word processor
 * would take that for frames around words and for a table without room.
 */
export function copySelection(event: ClipboardEvent): void {
  const { target, clipboardData, defaultPrevented } = event
  const selection = getSelection()
  if (defaultPrevented || !clipboardData || !selection || selection.isCollapsed) return
  if (target instanceof Element && target.closest("input, textarea, [contenteditable]")) return
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection
  const range = selection.getRangeAt(0)
  takeWholeFormulas(range)
  clipboardData.setData("text/plain", textOf(selection, range))
  clipboardData.setData("text/html", documentOf(range))
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
  event.preventDefault()
}

/** A selection that begins or ends at a formula has only some of its signs. */
function takeWholeFormulas(range: Range): void {
  const [first, last] = [range.startContainer, range.endContainer].map(node =>
    (node instanceof Element ? node : node.parentElement)?.closest(".katex"),
  )
  if (first) range.setStartBefore(first)
  if (!last) return
  const part = range.cloneRange()
  part.setStartBefore(last)
  // Three clicks select up to the beginning of what follows.
  if (part.toString()) range.setEndAfter(last)
  else range.setEndBefore(last)
}

/** A formula stands in the page twice, and the browser copies both, each sign on a line of its own. */
function textOf(selection: Selection, range: Range): string {
  const formulas = [...document.querySelectorAll<HTMLElement>(".katex")].filter(formula =>
    range.intersectsNode(formula),
  )
  const sources = formulas.map(formula => {
    const source = document.createElement("span")
    source.textContent = sourceOf(formula)
    formula.before(source)
    formula.style.display = "none"
    return source
  })
  // Nothing of this is ever drawn: it is undone before the browser draws again.
  const text = selection.toString()
  for (const source of sources) source.remove()
  for (const formula of formulas) formula.style.display = ""
  return text
}

/** How a formula was written. */
const sourceOf = (formula: Element) => formula.querySelector("annotation")?.textContent ?? formula.textContent

function documentOf(range: Range): string {
  // In a document of its own: in this one, the copies of pictures would be loaded.
  const whole = document.implementation.createHTMLDocument().createElement("div")
  whole.append(range.cloneContents())
  const pictures = [...document.images].filter(picture => range.intersectsNode(picture))
  for (const [index, copy] of whole.querySelectorAll("img").entries()) carryPicture(copy, pictures[index]!)
  const { commonAncestorContainer: common } = range
  let around = common instanceof Element ? common : common.parentElement
  const typed = [...whole.querySelectorAll(asTyped), ...(around?.closest(asTyped) ? [whole] : [])]
  for (const element of typed) keepLines(element)
  for (; around?.matches(surroundings); around = around.parentElement) {
    const element = around.cloneNode() as Element
    element.append(...whole.childNodes)
    whole.append(element)
  }
  leaveOutLook(whole)
  return whole.innerHTML
}

/** Leaves what a word processor needs, without classes, buttons and what is only there for this page. */
export function leaveOutLook(whole: Element): void {
  // Word processors leave formulas out. This is how they were written.
  for (const formula of whole.querySelectorAll("math")) formula.replaceWith(sourceOf(formula))
  for (const box of whole.querySelectorAll("input")) box.replaceWith(box.checked ? "☑" : "☐")
  // A picture can be a button, too.
  for (const element of whole.querySelectorAll(unreadable))
    element.replaceWith(...element.querySelectorAll('img:not([alt=""])'))
  for (const element of whole.querySelectorAll("*")) {
    for (const { name } of [...element.attributes]) {
      if (!keptAttributes.has(name)) element.removeAttribute(name)
    }
  }
  // Word processors don't find out by themselves how Arabic reads. LibreOffice needs both.
  for (const element of whole.querySelectorAll<HTMLElement>(paragraphs)) {
    if (directionOf(element.textContent) !== "rtl") continue
    element.dir = "rtl"
    element.style.textAlign = "right"
  }
  for (const cell of whole.querySelectorAll("td")) keepDigits(cell)
}

/** With its size: a word processor would give a photo as much room as it has dots. */
function carryPicture(copy: HTMLImageElement, shown: HTMLImageElement): void {
  const { src, dataset, width, height } = shown
  // Of what is out of view, the file may not have been read yet.
  copy.src = dataset.file ?? drawingAsPng(shown) ?? portableAddress(src)
  if (width) Object.assign(copy, { width, height })
  if (isGone(shown)) copy.replaceWith(copy.alt)
}

const isGone = ({ complete, naturalWidth, dataset }: HTMLImageElement) =>
  complete && !naturalWidth && !dataset.file

/** Few programs take SVG. Twice as fine as it is shown is enough to print it. */
function drawingAsPng(shown: HTMLImageElement): string | undefined {
  const { src, naturalWidth, width } = shown
  if (!src.startsWith("data:image/svg+xml") || !naturalWidth || !width) return undefined
  const canvas = document.createElement("canvas")
  canvas.width = 2 * shown.width
  canvas.height = 2 * shown.height
  canvas.getContext("2d")!.drawImage(shown, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL()
}

/**
 * A spreadsheet would round the number of a card to 15 digits, and drop leading zeros and a phone number's plus. The
 * first is LibreOffice's.
 */
function keepDigits(cell: Element): void {
  if (!/^\s*(0\d+|\d{16,}|\+\d{7,})\s*$/.test(cell.textContent)) return
  cell.setAttribute("sdnum", "1033;0;@")
  cell.setAttribute("style", "mso-number-format:'\\@'")
}

/** Elsewhere a line break would be a space, and an indent nothing. */
function keepLines(element: Element): void {
  for (const node of [...element.childNodes]) {
    if (!(node instanceof Text)) continue
    const lines = node.data.replace(/ (?= )|^ /gm, "\u00a0").split("\n")
    node.replaceWith(...lines.flatMap((line, index) => (index ? [document.createElement("br"), line] : line)))
  }
}
