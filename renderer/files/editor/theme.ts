import { HighlightStyle, syntaxHighlighting } from "@codemirror/language"
import { EditorView } from "@codemirror/view"
import { tags } from "@lezer/highlight"

/** Uses the application's colours as CSS variables, which follow a change of theme immediately. */
const highlight = HighlightStyle.define([
  {
    tag: [tags.keyword, tags.className, tags.typeName, tags.tagName, tags.heading, tags.labelName],
    color: "var(--accent)",
  },
  { tag: [tags.literal, tags.string, tags.unit, tags.color], color: "var(--warn)" },
  { tag: [tags.regexp, tags.escape, tags.inserted], color: "var(--ok)" },
  { tag: [tags.deleted, tags.invalid], color: "var(--danger)" },
  { tag: [tags.comment, tags.punctuation, tags.separator, tags.meta], color: "var(--faint)" },
  { tag: [tags.heading, tags.strong], fontWeight: "600" },
  { tag: tags.emphasis, fontStyle: "italic" },
  { tag: tags.strikethrough, textDecoration: "line-through" },
  { tag: [tags.link, tags.url], color: "var(--accent)" },
])

const selection = { background: "color-mix(in oklab, var(--accent) 24%, transparent) !important" }

const theme = EditorView.theme({
  "&": { height: "100%", color: "var(--ink)", fontSize: "13px" },
  "&.cm-focused": { outline: "none" },
  ".cm-scroller": { fontFamily: "inherit", lineHeight: "20px" },
  ".cm-line": { padding: "0 8px 0 4px" },
  ".cm-gutters": { border: "none", background: "none", color: "var(--faint)", fontSize: "11px" },
  ".cm-lineNumbers .cm-gutterElement": { minWidth: "24px", padding: "0 2px 0 6px" },
  ".cm-cursor": { borderLeftColor: "var(--ink)" },
  ".cm-selectionBackground": selection,
  "&.cm-focused .cm-selectionBackground": selection,
})

/** The style that the text editor and both sides of a diff have in common. */
export const editorStyle = [theme, syntaxHighlighting(highlight), EditorView.lineWrapping]
