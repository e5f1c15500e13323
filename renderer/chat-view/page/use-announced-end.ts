import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { announce } from "../../ui/announce.ts"
import { useCurrentAgentName } from "../current-agent.ts"

/** Announces to screen readers that the agent has finished in the open chat, without reading out the reply. */
export function useAnnouncedEnd(sessionKey: string | null, isBusy: boolean): void {
  const { t } = useTranslation("chat")
  const agent = useCurrentAgentName()
  const last = useRef({ sessionKey, isBusy })
  useEffect(() => {
    const before = last.current
    last.current = { sessionKey, isBusy }
    if (before.isBusy && !isBusy && before.sessionKey === sessionKey)
      announce(t("spoken.finished", { agent }))
  })
}
