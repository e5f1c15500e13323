import { portableUrl } from "./object-urls.ts"
import { directionOf } from "./text-direction.ts"

/**
 * Elements around the selection that are copied with it, since they make it what it is. A part of a table cell or of a
 * list item is copied as text alone.
 */
const copiedAncestors = "a, code, em, h1, h2, h3, h4, h5, h6, ol, pre, s, strong, table, tbody, thead, tr, ul"
/** Controls, icons, and headings that are only for screen readers. */
const omittedElements = "[aria-hidden=true], button, svg, .select-none, h2:empty"
/** Elements that show a text's own line breaks and indents, such as the bubble of a prompt. */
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
 * Copies the selection without the page's styles. The browser would write them into each element, and a word processor
 * would make frames around words of them, and tables without spacing.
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
  clipboardData.setData("text/html", htmlOf(range))
  selection.setBaseAndExtent(anchorNode!, anchorOffset, focusNode!, focusOffset)
  event.preventDefault()
}

/** Extends the range to whole formulas: a selection that begins or ends within one has only some of its symbols. */
function takeWholeFormulas(range: Range): void {
  const [first, last] = [range.startContainer, range.endContainer].map(node =>
    (node instanceof Element ? node : node.parentElement)?.closest(".katex"),
  )
  if (first) range.setStartBefore(first)
  if (!last) return
  const part = range.cloneRange()
  part.setStartBefore(last)
  // A triple click selects up to the beginning of what follows.
  if (part.toString()) range.setEndAfter(last)
  else range.setEndBefore(last)
}

/**
 * Returns the selected text, with formulas as their source. The page contains each formula twice, and the browser would
 * copy both, with each symbol on a line of its own.
 */
function textOf(selection: Selection, range: Range): string {
  const formulas = [...document.querySelectorAll<HTMLElement>(".katex")].filter(formula =>
    range.intersectsNode(formula),
  )
  const isAlone = formulas.length === 1 && formulas[0]!.textContent === range.toString().trim()
  const sources = formulas.map(formula => {
    const source = document.createElement("span")
    source.textContent = isAlone ? sourceOf(formula) : delimitedSourceOf(formula)
    formula.before(source)
    formula.style.display = "none"
    return source
  })
  // The browser never paints this, since it is undone immediately.
  const text = selection.toString()
  for (const source of sources) source.remove()
  for (const formula of formulas) formula.style.display = ""
  return text
}

/** Returns the source of a formula, as it was written: in a table, `protectBars` has replaced the bars. */
const sourceOf = (formula: Element) =>
  (formula.querySelector("annotation")?.textContent ?? formula.textContent).replaceAll("\\vert{}", "|")

/**
 * Returns the source of a formula within a text. Without dollars, LaTeX and Markdown would reject its commands, or show
 * them.
 */
function delimitedSourceOf(formula: Element): string | null {
  const source = sourceOf(formula)
  if (!source || !/[\\^_]/.test(source)) return source
  const dollars = formula.parentElement?.matches(".katex-display") ? "$$" : "$"
  return dollars + source + dollars
}

function htmlOf(range: Range): string {
  // In a document of its own: in this one, the copied images would be loaded.
  const whole = document.implementation.createHTMLDocument().createElement("div")
  whole.append(range.cloneContents())
  const images = [...document.images].filter(image => range.intersectsNode(image))
  for (const [index, copy] of whole.querySelectorAll("img").entries()) setImageSource(copy, images[index]!)
  const { commonAncestorContainer: common } = range
  let around = common instanceof Element ? common : common.parentElement
  const typed = [...whole.querySelectorAll(asTyped), ...(around?.closest(asTyped) ? [whole] : [])]
  for (const element of typed) convertLineBreaks(element)
  for (; around?.matches(copiedAncestors); around = around.parentElement) {
    const element = around.cloneNode() as Element
    element.append(...whole.childNodes)
    whole.append(element)
  }
  simplifyHtml(whole)
  return whole.innerHTML
}

/**
 * Converts HTML for word processors and spreadsheets. Removes classes, buttons and what only serves this page, replaces
 * formulas and checkboxes by text, and marks Arabic paragraphs, and numbers that would be rounded.
 */
export function simplifyHtml(whole: Element): void {
  // Word processors omit formulas, so the source replaces them.
  for (const formula of whole.querySelectorAll("math")) formula.replaceWith(sourceOf(formula))
  for (const box of whole.querySelectorAll("input")) box.replaceWith(box.checked ? "☑" : "☐")
  // An image can be within a button.
  for (const element of whole.querySelectorAll(omittedElements))
    element.replaceWith(...element.querySelectorAll('img:not([alt=""])'))
  for (const element of whole.querySelectorAll("*")) {
    for (const { name } of [...element.attributes]) {
      if (!keptAttributes.has(name)) element.removeAttribute(name)
    }
  }
  // Word processors don't detect the direction of Arabic text. LibreOffice needs both attributes.
  for (const element of whole.querySelectorAll<HTMLElement>(paragraphs)) {
    if (directionOf(element.textContent) !== "rtl") continue
    element.dir = "rtl"
    element.style.textAlign = "right"
  }
  for (const cell of whole.querySelectorAll("td")) markAsText(cell)
}

/** Sets a copied image's source and size. By default, a word processor would make a photo as large as it has pixels. */
function setImageSource(copy: HTMLImageElement, shown: HTMLImageElement): void {
  const { src, dataset, width, height } = shown
  // If the image is out of view, its file may not have been loaded yet.
  copy.src = dataset.file ?? drawingAsPng(shown) ?? portableUrl(src)
  if (width) Object.assign(copy, { width, height })
  if (hasFailedToLoad(shown)) copy.replaceWith(copy.alt)
}

const hasFailedToLoad = ({ complete, naturalWidth, dataset }: HTMLImageElement) =>
  complete && !naturalWidth && !dataset.file

/** Few programs accept SVG. Twice the resolution on the screen is enough for printing. */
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
 * Marks a number as text. A spreadsheet would round a card number to 15 digits, and drop leading zeros and the plus of
 * a phone number. The first attribute is for LibreOffice.
 */
function markAsText(cell: Element): void {
  if (!/^\s*(0\d+|\d{16,}|\+\d{7,})\s*$/.test(cell.textContent)) return
  cell.setAttribute("sdnum", "1033;0;@")
  cell.setAttribute("style", "mso-number-format:'\\@'")
}

/** Converts line breaks and indents to HTML. Elsewhere, a line break would be a space, and an indent nothing. */
function convertLineBreaks(element: Element): void {
  for (const node of [...element.childNodes]) {
    if (!(node instanceof Text)) continue
    const lines = node.data.replace(/ (?= )|^ /gm, "\u00a0").split("\n")
    node.replaceWith(...lines.flatMap((line, index) => (index ? [document.createElement("br"), line] : line)))
  }
}
