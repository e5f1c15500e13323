import { ArrowLeft, ArrowRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"

interface StepNavigationProps {
  /** `onBack` and `onSkipSetup` are false if the step has no such button. */
  onBack: (() => void) | false
  onSkipSetup: (() => void) | false
  /** False in the last step, whose button calls `onFinish`. */
  onNext: (() => void) | false
  onFinish: () => void
  /** Set while the step isn't complete. */
  disabled: boolean
}

export function StepNavigation({ onBack, onSkipSetup, onNext, onFinish, disabled }: StepNavigationProps) {
  const { t } = useTranslation("setup")
  return (
    <div className="mt-[16px] flex items-center gap-2">
      {onBack && (
        <Button variant="outline" onClick={onBack}>
          <ArrowLeft size={15} aria-hidden />
          {t("nav.back")}
        </Button>
      )}
      <span className="flex-1" />
      {onSkipSetup && (
        <Button variant="ghost" data-testid="setup-skip-button" onClick={onSkipSetup}>
          {t("nav.skipSetup")}
        </Button>
      )}
      <Button data-testid="setup-next-button" disabled={disabled} onClick={onNext || onFinish}>
        {onNext ? t("nav.next") : t("nav.getStarted")}
        {onNext && <ArrowRight size={15} aria-hidden />}
      </Button>
    </div>
  )
}
