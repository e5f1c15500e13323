import { PlugZap } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { gatewayFailure } from "../../core/gateway-state.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { EmptyState } from "../../ui/empty-state.tsx"
import { Spinner } from "../../ui/spinner.tsx"

/** Placeholders that a chat page shows in place of a transcript. */

interface TestId {
  "data-testid"?: string
}

/** The spinner fades in after 150 ms, so a chat that loads faster shows none. */
export const LoadingChat = (props: TestId) => (
  <div {...props} className="flex flex-1 items-center justify-center text-faint">
    <Spinner className="size-5! animate-[spin_1s_steps(12)_infinite,fade-in_150ms_150ms_backwards]!" />
  </div>
)

/** `children` stand below the greeting. */
export function NewChat({ children, ...rest }: TestId & { children?: ReactNode }) {
  const { t } = useTranslation("chat")
  return (
    <div {...rest} className="flex flex-1 flex-col items-center justify-center gap-4 px-6">
      <h2 className="text-center text-[22px] font-semibold text-balance">{t("welcome.subtitle")}</h2>
      {children}
    </div>
  )
}

export function NoGateway() {
  const { t } = useTranslation("chat")
  const failure = useGatewayStore(gatewayFailure)
  return (
    <div className="flex min-h-0 flex-1 items-center justify-center overflow-y-auto px-6">
      <EmptyState icon={PlugZap} title={t("gatewayNotRunning")}>
        {t("gatewayRequired")}
        {failure && <span className="mt-3 block text-danger wrap-anywhere">{failure}</span>}
      </EmptyState>
    </div>
  )
}
