/** In its search or its list of words, Escape is for the editor, and not for what the editor stands in. */
export const editorTakesEscape = (target: EventTarget | null): boolean =>
  target instanceof Element && !!target.closest(".cm-editor")?.querySelector(".cm-search, .cm-tooltip")
