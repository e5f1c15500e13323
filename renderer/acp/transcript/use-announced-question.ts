import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { announce } from "../../ui/announce.ts"
import type { AcpTimelineItem } from "../timeline/types.ts"
import { questionTitle } from "./question-title.ts"

/**
 * Announces permission questions to screen readers, wherever the view and the focus are, since the agent waits for the
 * answer.
 */
export function useAnnouncedQuestion(items: readonly AcpTimelineItem[] | undefined): void {
  const { t } = useTranslation("chat")
  const said = useRef(new Set<string>())
  useEffect(() => {
    for (const item of items ?? []) {
      if (item.kind !== "permission" || item.status !== "pending" || said.current.has(item.id)) continue
      said.current.add(item.id)
      announce(`${t("acp.permission")}: ${questionTitle(item.title, t)}`)
    }
  }, [items, t])
}
