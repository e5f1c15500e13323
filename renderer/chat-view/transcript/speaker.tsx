import { useTranslation } from "react-i18next"

/**
 * Tells a screen reader whose words follow, and lets it jump from one to the next. As a text it would also be found by a
 * search in the page.
 */
export const Speaker = ({ name }: { name: string }) => <h2 aria-label={name} className="absolute" />

export function User() {
  const { t } = useTranslation("chat")
  return <Speaker name={t("spoken.you")} />
}
