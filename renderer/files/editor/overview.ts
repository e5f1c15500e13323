import type { MergeView } from "@codemirror/merge"
import type { EditorView } from "@codemirror/view"

/** The height of the strip, in its own units. */
export const overviewHeight = 1000
const minMarkHeight = 6

/** Returns the places where the texts differ, as an SVG path for each side. */
export function overviewOf({ a, b, chunks, dom }: MergeView): { removed: string; added: string } {
  const whole = Math.max(a.contentHeight, b.contentHeight, dom.clientHeight, 1)
  const line = (side: EditorView, from: number, to: number) => {
    if (from === to) return ""
    const place = (height: number) => ((height + side.documentPadding.top) / whole) * overviewHeight
    const top = place(side.lineBlockAt(from).top)
    const bottom = place(side.lineBlockAt(Math.min(to - 1, side.state.doc.length)).bottom)
    return `M0 ${top.toFixed(1)}V${Math.max(bottom, top + minMarkHeight).toFixed(1)}`
  }
  return {
    removed: chunks.map(({ fromA, toA }) => line(a, fromA, toA)).join(""),
    added: chunks.map(({ fromB, toB }) => line(b, fromB, toB)).join(""),
  }
}
