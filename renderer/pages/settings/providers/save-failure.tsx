import { useEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { Callout } from "../../../ui/callout.tsx"

export function SaveFailure({ isNew, reason }: { isNew: boolean; reason: string }) {
  const { t } = useTranslation("settings", { keyPrefix: "aiProviders.toast" })
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => void box.current?.scrollIntoView({ block: "nearest" }), [])
  return (
    <div ref={box}>
      <Callout tone="danger" title={t(isNew ? "failedAdd" : "failedUpdate")}>
        {reason}
      </Callout>
    </div>
  )
}
