import { useTranslation } from "react-i18next"
import { dateLocale } from "../../../core/format.ts"
import { useUpdatesStore } from "../../../core/stores/updates.ts"

export function OfferedVersion() {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const { status, updateInfo } = useUpdatesStore()
  if (!updateInfo || (status !== "available" && status !== "downloaded")) return null
  const { version, releaseDate, releaseNotes } = updateInfo
  return (
    <div className="rounded-lg border border-line bg-canvas px-3 py-2 text-[13px]">
      <div className="flex justify-between gap-3">
        <span className="font-medium">{t("offeredVersion", { version })}</span>
        {releaseDate && (
          <span className="text-muted">{new Date(releaseDate).toLocaleDateString(dateLocale())}</span>
        )}
      </div>
      {releaseNotes && (
        <>
          <div className="mt-2 text-muted">{t("whatsNew")}</div>
          <div className="max-h-[240px] overflow-y-auto whitespace-pre-wrap wrap-anywhere">
            {releaseNotes}
          </div>
        </>
      )}
    </div>
  )
}
