import { Trans, useTranslation } from "react-i18next"
import { LinkButton } from "../../ui/link-button.tsx"
import { useHostFacts } from "./host-facts.ts"
import { openSkillsFolder } from "./skill-actions.ts"

/** Explains why no skills can be installed. */
export function MarketplaceMissing() {
  const { t } = useTranslation("skills")
  const reason = useHostFacts(({ marketplace }) => marketplace?.reason)
  if (!reason) return null
  return (
    <p className="mt-3 px-3.5 text-[13px] text-pretty text-muted">
      {reason === "api-key-required" ? (
        t("marketplace.signInFirst")
      ) : (
        <Trans
          t={t}
          i18nKey="marketplace.missing"
          components={{ folder: <LinkButton className="font-normal!" onClick={openSkillsFolder} /> }}
        />
      )}
    </p>
  )
}
