import { EditorState } from "@codemirror/state"
import { EditorView } from "@codemirror/view"
import { markChangedWords } from "./changed-words.ts"
import { editorStyle } from "./theme.ts"

const removed = "color-mix(in oklab, var(--danger-soft) 70%, var(--surface))"
const added = "color-mix(in oklab, var(--ok-soft) 75%, var(--surface))"

const theme = EditorView.theme({
  ".cm-content": { padding: "8px 0", marginLeft: "12px" },
  // The plus and minus signs are part of the lines: a gutter for them is slow to build if much has changed.
  ".cm-line.cm-changedLine": { position: "relative", marginLeft: "-12px", paddingLeft: "16px" },
  ".cm-changedLine::before": {
    position: "absolute",
    left: "0",
    width: "12px",
    textAlign: "center",
    fontSize: "11px",
  },
  "&.cm-merge-a .cm-changedLine": { background: removed },
  "&.cm-merge-b .cm-changedLine": { background: added },
  "&.cm-merge-a .cm-changedLine::before": { content: "'−' / ''", color: "var(--danger)" },
  "&.cm-merge-b .cm-changedLine::before": { content: "'+' / ''", color: "var(--ok)" },
  ".cm-changed-word": { borderRadius: "2px" },
  // On this background, the colours of the syntax highlighting have too little contrast.
  ".cm-changed-word, .cm-changed-word *": { color: "var(--ink)" },
  "&.cm-merge-a .cm-changed-word": { background: "color-mix(in oklab, var(--danger) 16%, transparent)" },
  "&.cm-merge-b .cm-changed-word": { background: "color-mix(in oklab, var(--ok) 16%, transparent)" },
  ".cm-mergeSpacer": {
    marginLeft: "-12px",
    background: "color-mix(in oklab, var(--hover) 42%, transparent)",
  },
})

export const diffSetup = (filePath: string) => [
  editorStyle,
  theme,
  markChangedWords,
  EditorState.readOnly.of(true),
  EditorView.editable.of(false),
  EditorView.contentAttributes.of({ "aria-label": filePath }),
]
