import { useLayoutEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { hostApi } from "../host/host-api.ts"

async function openLogFolder() {
  const { dir } = await hostApi.logs.dir()
  if (dir) await hostApi.shell.showItemInFolder(dir)
}

export function LogPanel({ text, onClose }: { text: string; onClose: () => void }) {
  const { t } = useTranslation(["settings", "common", "chat"])
  const lines = useRef<HTMLPreElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new text is read from its end, the newest lines.
  useLayoutEffect(() => {
    lines.current?.scrollTo({ top: lines.current.scrollHeight })
  }, [text])

  return (
    <div className="p-3.5">
      <div className="mb-2.5 flex items-center gap-2">
        <h3 className="min-w-0 flex-1 truncate font-medium">{t("gateway.appLogs")}</h3>
        <Button variant="ghost" size="sm" onClick={() => openLogFolder().catch(() => {})}>
          {t("gateway.openFolder")}
        </Button>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t("common:actions.close")}
        </Button>
      </div>
      <pre
        ref={lines}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        tabIndex={0}
        role="log"
        aria-label={t("gateway.appLogs")}
        className="max-h-[268px] overflow-y-auto whitespace-pre-wrap rounded-lg border border-line bg-canvas px-3 py-2 font-mono text-[12px] text-muted leading-[17px] wrap-anywhere"
      >
        {text || t("chat:noLogs")}
      </pre>
    </div>
  )
}
