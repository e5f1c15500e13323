import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import type { Loaded } from "./read-file.ts"

/** Shows a warning above a text that isn't UTF-8, since characters can be missing or wrong. */
export function EncodingWarning({ loaded, children }: { loaded?: Loaded<unknown>; children: ReactNode }) {
  const { t } = useTranslation("chat")
  if (!loaded?.ok || !isConverted(loaded.content, loaded.size)) return children
  return (
    <div className="flex h-full flex-col">
      <p role="status" className="shrink-0 bg-warn-soft px-[12px] py-1.5 text-[12px] text-warn">
        {t("filePreview.notUtf8")}
      </p>
      <div className="min-h-0 flex-1">{children}</div>
    </div>
  )
}

/** Whether a text was decoded from another encoding: then it has another length in UTF-8 than its file. */
const isConverted = (text: unknown, size?: number): boolean =>
  typeof text === "string" && size !== undefined && new TextEncoder().encode(text).length !== size
