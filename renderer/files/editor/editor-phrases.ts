import { EditorState } from "@codemirror/state"
import i18next from "i18next"

/** Translates the editor's search (Ctrl+F) and folding. The keys are the editor's own texts. */
export function editorPhrases() {
  const t = i18next.getFixedT(null, "chat", "filePreview.search")
  return EditorState.phrases.of({
    Find: t("find"),
    Replace: t("replace"),
    next: t("next"),
    previous: t("previous"),
    all: t("all"),
    "match case": t("matchCase"),
    regexp: t("regexp"),
    "by word": t("byWord"),
    replace: t("replace"),
    "replace all": t("replaceAll"),
    "Fold line": t("fold"),
    "Unfold line": t("unfold"),
    unfold: t("unfold"),
    close: i18next.t("chat:filePreview.actions.close"),
  })
}
