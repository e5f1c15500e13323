import { useTranslation } from "react-i18next"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { ToggleButtons } from "../../../ui/toggle-buttons.tsx"
import { freeKinds, newSubjectOf, type Subject } from "./subject.ts"

interface AuthModeChoiceProps {
  subject: Subject
  onChoose: (subject: Subject) => void
}

/** Lets the user choose between an API key and a sign-in, if the vendor still allows both. */
export function AuthModeChoice({ subject, onChoose }: AuthModeChoiceProps) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.oauth" })
  const accounts = useProvidersStore(providers => providers.accounts)
  const { vendor, kind } = subject
  if (subject.account || freeKinds(vendor, accounts).length < 2) return null
  return (
    <div>
      <ToggleButtons
        aria-label={vendor.name}
        value={kind}
        onChange={chosen => onChoose(newSubjectOf(vendor, chosen))}
        options={[
          { value: "key", label: t("apikeyMode") },
          { value: "signIn", label: t("loginMode") },
        ]}
      />
    </div>
  )
}
