import { useTranslation } from "react-i18next"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { useHasOpenQuestion } from "../../core/chat-list/use-has-open-question.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"

/** Tells the user that the agent waits for an answer. In a narrow window, the panel covers the question. */
export function CoveredQuestion() {
  const { t } = useTranslation("common")
  if (!useHasOpenQuestion()) return null
  const show = () => {
    focusComposer()
    useArtifactPanelStore.getState().close()
  }
  return (
    <Callout
      tone="warn"
      title={t("sidebar.waitsForYou")}
      action={
        <Button size="sm" variant="outline" onClick={show}>
          {t("actions.show")}
        </Button>
      }
      className="m-2 shrink-0 items-center panel:hidden"
    />
  )
}
