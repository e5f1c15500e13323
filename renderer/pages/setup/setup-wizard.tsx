import { useRef, useState } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { useNavigate } from "react-router"
import { toast } from "sonner"
import { MacDragStrip } from "../../core/layout/mac-drag-strip.tsx"
import { TitleBarSlot } from "../../core/layout/title-bar.tsx"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { CompleteStep } from "./complete-step.tsx"
import { InstallingStep } from "./installing/installing-step.tsx"
import { RuntimeStep } from "./runtime/runtime-step.tsx"
import type { SetupSkill } from "./setup-skills.ts"
import { setupSteps } from "./setup-steps.ts"
import { slideOut } from "./slide-out.ts"
import { StepIndicator } from "./step-indicator.tsx"
import { StepNavigation } from "./step-navigation.tsx"
import { WelcomeStep } from "./welcome-step.tsx"

/** Leads a new user to the first chat. */
export function SetupWizard() {
  const { t } = useTranslation("setup")
  const navigate = useNavigate()
  const [current, setCurrent] = useState(0)
  const [isRuntimeReady, setRuntimeReady] = useState(false)
  const [installedSkills, setInstalledSkills] = useState<readonly SetupSkill[]>([])
  const content = useRef<HTMLDivElement>(null)
  const heading = useRef<HTMLHeadingElement>(null)
  const step = setupSteps[current]!

  const goToStep = async (index: number) => {
    const left = content.current
    await slideOut(left)
    // Another click, or the end of the installation, has already changed the step.
    if (content.current !== left) return
    flushSync(() => setCurrent(index))
    // Moves the focus, since the button that had it is gone with its step.
    heading.current?.focus()
  }
  const goToNextStep = () => goToStep(current + 1)
  const leave = () => {
    useSettingsStore.getState().markSetupComplete()
    // The browser history must not lead back into the finished wizard.
    navigate("/", { replace: true })
  }
  const finish = () => {
    leave()
    // The fixed id avoids a second toast: the button stays until the chat has loaded, and can be clicked again.
    toast.success(t("complete.title"), { id: "setup-complete" })
  }

  return (
    <div data-testid="setup-page" className="flex h-screen flex-col">
      <TitleBarSlot />
      <MacDragStrip testId="setup-drag-strip" />
      <main className="min-h-0 flex-1 overflow-x-hidden overflow-y-auto [scrollbar-gutter:stable_both-edges]">
        <div className="mx-auto max-w-[608px] px-[24px] pt-[clamp(24px,calc(50vh-280px),160px)] pb-8">
          <StepIndicator current={current} />
          <div
            key={step}
            ref={content}
            className="transition-[opacity,translate] duration-180 ease-out starting:translate-x-[20px] starting:opacity-0"
          >
            <header className="mt-[28px] mb-[20px] text-center">
              <h1 ref={heading} tabIndex={-1} className="font-semibold text-[20px] leading-7 outline-none">
                {t(`steps.${step}.title`)}
              </h1>
              <p className="mt-[4px] text-muted">{t(`steps.${step}.description`)}</p>
            </header>
            <div
              data-testid={`setup-${step}-step`}
              className="flex min-h-[270px] flex-col divide-y divide-line overflow-hidden rounded-xl border border-line bg-surface"
            >
              {step === "welcome" && <WelcomeStep />}
              {step === "runtime" && <RuntimeStep onStatusChange={setRuntimeReady} />}
              {step === "installing" && (
                <InstallingStep onInstalled={setInstalledSkills} onNext={goToNextStep} />
              )}
              {step === "complete" && <CompleteStep installedSkills={installedSkills} />}
            </div>
            {step !== "installing" && (
              <StepNavigation
                onBack={current > 0 && (() => goToStep(current - 1))}
                onSkipSetup={step === "welcome" && leave}
                onNext={step !== "complete" && goToNextStep}
                onFinish={finish}
                disabled={step === "runtime" && !isRuntimeReady}
              />
            )}
          </div>
        </div>
      </main>
    </div>
  )
}
