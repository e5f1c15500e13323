import { useTranslation } from "react-i18next"
import { useOpenQuestions } from "./open-questions.ts"

/** A dot for a chat whose agent waits for the user. */
export function WaitingMark({ isWaiting }: { isWaiting: (sessionKey: string) => boolean }) {
  const { t } = useTranslation("common")
  const isShown = useOpenQuestions(({ questions }) =>
    questions.some(({ sessionKey }) => isWaiting(sessionKey)),
  )
  if (!isShown) return null
  const label = t("sidebar.waitsForYou")
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      data-testid="sidebar-waiting-mark"
      className="block size-[7px] shrink-0 rounded-full bg-accent"
    />
  )
}
