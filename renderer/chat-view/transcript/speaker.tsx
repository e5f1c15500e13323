import { useTranslation } from "react-i18next"

/**
 * A heading for screen readers. It names the author of what follows, and the reader can jump from one to the next. As
 * text, it would also be found by a search in the page.
 */
export const Speaker = ({ name }: { name: string }) => <h2 aria-label={name} className="absolute" />

export function UserSpeaker() {
  const { t } = useTranslation("chat")
  return <Speaker name={t("spoken.you")} />
}
