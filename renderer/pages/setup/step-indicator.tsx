import { Check } from "lucide-react"
import { Fragment } from "react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { setupSteps } from "./setup-steps.ts"

export function StepIndicator({ current }: { current: number }) {
  const { t } = useTranslation("setup")
  return (
    <ol className="flex items-center justify-center">
      {setupSteps.map((step, index) => (
        <Fragment key={step}>
          {index > 0 && (
            <li
              aria-hidden
              className={cx(
                "h-px w-[32px] transition-colors",
                index <= current ? "bg-accent" : "bg-line-strong",
              )}
            />
          )}
          <li
            aria-label={t(`steps.${step}.title`)}
            aria-current={index === current ? "step" : undefined}
            className={cx(
              "flex size-[24px] items-center justify-center rounded-full border font-medium text-[12px] tabular-nums transition-colors",
              index < current && "border-accent bg-accent text-accent-ink",
              index === current && "border-accent text-accent",
              index > current && "border-line-strong text-faint",
            )}
          >
            {index < current ? <Check size={13} strokeWidth={2.5} aria-hidden /> : index + 1}
          </li>
        </Fragment>
      ))}
    </ol>
  )
}
