/** Elements. More than this takes the browser many seconds, and gigabytes of memory. */
const maxDrawn = 100_000

/** An honest drawing can have many elements, and draw a few of them twice, but it doesn't multiply all of them. */
const maxMultiplication = 20

interface Part {
  /** The ids of the parts that this one draws as well, also as a mask or pattern. */
  references: string[]
  children: Part[]
  elementCount: number
  /** The number of drawn elements, once it is known. */
  drawn?: number
}

/** Without the lookahead, a name of a megabyte that has no end would take the regular expression minutes. */
const tag = /<(\/?)([a-z][\w:.-]*)(?![\w:.-])([^<>]*)>/gi
const idAttribute = /\sid\s*=\s*["']([^"']*)/i
const reference = /(?:href\s*=\s*["']\s*|url\(\s*["']?)#([^"')\s]+)/gi

/**
 * Whether an SVG file would block the window that shows it. Ten groups, each of which draws the one before it ten
 * times, are a file of 2 KB and a drawing of ten billion elements.
 */
export function isSvgTooLarge(source: string): boolean {
  const newPart = (): Part => ({ references: [], children: [], elementCount: 0 })
  const root = newPart()
  const partsById = new Map<string, Part>()
  const open = [root]
  let total = 0
  for (const [, isEnd, name = "", attributes = ""] of source.matchAll(tag)) {
    if (isEnd) {
      if (open.length > 1) open.pop()
      continue
    }
    let part = open.at(-1)!
    const id = idAttribute.exec(attributes)?.[1]
    if (id) {
      const own = newPart()
      part.children.push(own)
      partsById.set(id, own)
      part = own
    }
    total++
    // A gradient is only a colour, and all elements can share it.
    if (!/gradient$|^stop$/i.test(name)) part.elementCount++
    for (const [, target = ""] of attributes.matchAll(reference)) part.references.push(target)
    if (!attributes.endsWith("/")) open.push(part)
  }

  const countDrawn = (part: Part): number => {
    if (part.drawn !== undefined) return part.drawn
    // A part that refers to itself isn't drawn again.
    part.drawn = 0
    const parts = [...part.children, ...part.references.flatMap(id => partsById.get(id) ?? [])]
    part.drawn = parts.reduce((sum, other) => sum + countDrawn(other), part.elementCount)
    return part.drawn
  }
  try {
    return countDrawn(root) > Math.max(maxDrawn, maxMultiplication * total)
  } catch {
    // Thousands of nested parts overflow the stack.
    return true
  }
}
