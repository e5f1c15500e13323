import { useTranslation } from "react-i18next"
import type { AcpThoughtItem } from "../timeline/types.ts"
import { AcpMessagePartView } from "./message-part.tsx"

export function AcpThoughtBlock({ item }: { item: AcpThoughtItem }) {
  const { t } = useTranslation("chat")
  return (
    <div data-testid="acp-thought-block" className="border-line border-l-2 pl-3 text-[13px] text-muted">
      <h2 className="mb-0.5 text-[12px] text-faint">{t("acp.thought")}</h2>
      <div className="flex flex-col gap-1.5">
        {item.parts.map((part, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: parts are only ever added at the end.
          <AcpMessagePartView key={index} part={part} tone="process" />
        ))}
      </div>
    </div>
  )
}
