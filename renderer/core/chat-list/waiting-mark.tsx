import { useTranslation } from "react-i18next"
import { useOpenQuestions } from "./open-questions.ts"

/** A dot that shows that an agent waits for the user, in one of the chats that `includesChat` accepts. */
export function WaitingMark({ includesChat }: { includesChat: (sessionKey: string) => boolean }) {
  const isShown = useOpenQuestions(({ questions }) =>
    questions.some(({ sessionKey }) => includesChat(sessionKey)),
  )
  // `Mark` is separate because thousands of rows have none, and need no translation.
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
