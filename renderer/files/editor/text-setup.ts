import { indentWithTab } from "@codemirror/commands"
import { EditorState, type Extension } from "@codemirror/state"
import { EditorView, highlightSpecialChars, keymap } from "@codemirror/view"
import { basicSetup } from "codemirror"
import { editorPhrases } from "./editor-phrases.ts"
import { editorStyle } from "./theme.ts"

const theme = EditorView.theme({
  ".cm-content": { padding: "12px 0" },
  ".cm-activeLine, .cm-activeLineGutter": {
    background: "color-mix(in oklab, var(--hover) 55%, transparent)",
  },
  "&[data-read-only] :is(.cm-activeLine, .cm-activeLineGutter)": { background: "none" },
  ".cm-foldPlaceholder": { border: "none", background: "var(--hover)", color: "var(--muted)" },
  ".cm-selectionMatch, &.cm-focused .cm-matchingBracket": { background: "var(--accent-soft)" },
  ".cm-searchMatch": { background: "var(--warn-soft)", outline: "1px solid var(--warn)" },
  ".cm-searchMatch-selected": { background: "color-mix(in oklab, var(--warn) 40%, transparent)" },
  ".cm-panels, .cm-tooltip": {
    background: "var(--surface)",
    color: "var(--ink)",
    borderColor: "var(--line)",
  },
  ".cm-panels-bottom": { borderTop: "1px solid var(--line)" },
  ".cm-panel.cm-search": { padding: "6px 28px 6px 8px", fontFamily: "var(--font-sans)", fontSize: "12px" },
  ".cm-panel.cm-search label": { display: "inline-flex", alignItems: "center", gap: "4px", fontSize: "12px" },
  ".cm-panel.cm-search [name=close]": { top: "4px", right: "8px", fontSize: "18px", color: "var(--muted)" },
  ".cm-tooltip-autocomplete ul li[aria-selected]": { background: "var(--accent-soft)", color: "var(--ink)" },
  // These icons are characters that few fonts have.
  ".cm-completionIcon": { display: "none" },
  ".cm-textfield, .cm-button": {
    border: "1px solid var(--line)",
    borderRadius: "6px",
    background: "var(--surface)",
    color: "var(--ink)",
    backgroundImage: "none",
    fontSize: "12px",
  },
  ".cm-button:hover": { background: "var(--hover)" },
})

/** Hides carriage returns. In a text with both kinds of line ends, lines can end with one. */
const hideCarriageReturns = highlightSpecialChars({
  render: (code, _, mark) => (code === 13 ? document.createElement("span") : markOf(mark)),
})

function markOf(mark: string): HTMLElement {
  const element = document.createElement("span")
  element.textContent = mark
  element.className = "cm-specialChar"
  return element
}

export const textSetup = (filePath: string, readOnly: boolean): Extension => [
  hideCarriageReturns,
  basicSetup,
  keymap.of([indentWithTab]),
  editorStyle,
  theme,
  editorPhrases(),
  readOnly ? readOnlySetup : [],
  EditorView.contentAttributes.of({ "aria-label": filePath }),
]

/** Keeps the editor focusable, so that its text can be searched, selected and copied by keyboard. */
const readOnlySetup = [
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  EditorView.editorAttributes.of({ "data-read-only": "" }),
  EditorView.contentAttributes.of({ tabindex: "0" }),
]
