/*
 * Shows a warning with a button as long as the chat has a run that can be continued and isn't
 * sending. The run comes from the chat store, while the gateway's state only decides whether the
 * button is enabled.
 */
import { RotateCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { RunRecord } from "../../chat-state/types.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { Banner } from "../../chat-view/page/banner.tsx"
import { findRun } from "../../chat-view/runs.ts"
import { isGatewayReady } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { Button } from "../../ui/button.tsx"

/** Offers to continue an interrupted run: the active one or, failing that, the chat's latest one. */
export function RunRecovery() {
  const { t } = useTranslation("chat")
  // Returns a run itself, not a new object or the list below. A new reference from each call would
  // make the store's hook see a change every time.
  const run = useChatStore((chat): RunRecord | undefined => {
    // After a broken connection, the run may have continued.
    if (chat.sending) return undefined
    // The order sets the priority. Either entry can be undefined, hence the `?.` in the search.
    const runs = [
      chat.runtimeRuns[chat.activeRunId ?? ""],
      findRun(chat.runtimeRuns, chat.currentSessionKey, undefined),
    ]
    // An active run that can't be continued is passed over, so the latest one still gets its
    // chance.
    return runs.find(one => one?.canContinue) ?? undefined
  })
  const isReady = useGatewayStore(gateway => isGatewayReady(gateway.status))
  if (!run) return null
  const goOn = () =>
    useChatStore
      .getState()
      .continueRun(run.runId)
      .catch(error => console.error("A run could not be continued:", error))
  // Without partial output, `message` gets the empty value itself rather than a label with nothing
  // after it.
  return (
    <Banner
      data-testid="chat-run-recovery"
      icon={RotateCw}
      tone="warn"
      title={t("runError.recoveryFailed")}
      message={run.partialOutput && `${t("runError.partialOutput")}: ${run.partialOutput}`}
    >
      <Button
        data-testid="chat-continue-recovery"
        size="sm"
        variant="outline"
        disabled={!isReady}
        onClick={goOn}
      >
        {t("runError.continueExecution")}
      </Button>
    </Banner>
  )
}
