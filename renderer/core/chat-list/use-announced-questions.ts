import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { chatTitle } from "../../../common/chat-title.ts"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { announce } from "../../ui/announce.ts"
import { useOpenQuestions } from "./open-questions.ts"
import { useShownChat } from "./use-shown-chat.ts"

/** Tells screen readers which chat waits for an answer, except for the open one, which announces its own questions. */
export function useAnnouncedQuestions(): void {
  const { t } = useTranslation("common")
  const shownChat = useShownChat()
  const questions = useOpenQuestions(open => open.questions)
  const known = useRef(questions)
  useEffect(() => {
    const added = questions.filter(question => !known.current.includes(question))
    known.current = questions
    const { sessions, sessionLabels } = useChatStore.getState()
    for (const { sessionKey: key } of added) {
      if (key === shownChat) continue
      const title = chatTitle(key, findSession(sessions, key), sessionLabels[key])
      announce(`${title}: ${t("sidebar.waitsForYou")}`)
    }
  }, [questions, shownChat, t])
}
