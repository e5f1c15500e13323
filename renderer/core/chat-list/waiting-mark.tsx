import { useTranslation } from "react-i18next"
import { useOpenQuestions } from "./open-questions.ts"

/** A dot for a chat whose agent waits for the user. */
export function WaitingMark({ isWaiting }: { isWaiting: (sessionKey: string) => boolean }) {
  const isShown = useOpenQuestions(({ questions }) =>
    questions.some(({ sessionKey }) => isWaiting(sessionKey)),
  )
  // Thousands of rows have none.
  return isShown && <Mark />
}

function Mark() {
  const { t } = useTranslation("common")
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
