import { useEffect } from "react"
import { useTranslation } from "react-i18next"
import { useUpdatesStore } from "../../../core/stores/updates.ts"
import { Callout } from "../../../ui/callout.tsx"
import { Spinner } from "../../../ui/spinner.tsx"
import { DownloadProgress } from "./download-progress.tsx"
import { OfferedVersion } from "./offered-version.tsx"
import { UpdateButtons } from "./update-buttons.tsx"
import { useUpdateText } from "./use-update-text.ts"

/** Shows the current version, and lets the user install the next one. */
export function UpdatesCard() {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const { t: common } = useTranslation("common")
  const { isInitialized, currentVersion, status, error } = useUpdatesStore()
  const text = useUpdateText()
  useEffect(() => {
    useUpdatesStore.getState().init()
  }, [])

  return (
    <div data-testid="updates-card" className="flex flex-col gap-3 p-3.5">
      {/* The minimum height is that of the loaded content: the page may already have scrolled to a section below. */}
      <div className="flex min-h-12 flex-wrap items-center justify-between gap-x-4 gap-y-2">
        {isInitialized ? (
          <>
            <div>
              <div className="text-[13px] text-muted">{t("currentVersion")}</div>
              <div className="text-[20px] leading-7 font-semibold">v{currentVersion}</div>
            </div>
            <div className="flex min-w-0 flex-1 items-center justify-end gap-3 max-page:basis-full max-page:flex-wrap">
              <span
                role="status"
                className="line-clamp-2 min-w-0 text-right text-[13px] text-muted wrap-anywhere"
              >
                {text}
              </span>
              <UpdateButtons />
            </div>
          </>
        ) : (
          <div className="flex items-center gap-2 text-muted">
            <Spinner />
            {common("status.loading")}
          </div>
        )}
      </div>
      <DownloadProgress />
      <OfferedVersion />
      {status === "error" && error && (
        <Callout tone="danger" title={t("errorDetails")}>
          {error}
        </Callout>
      )}
      <p className="text-[12px] text-muted">{t("help")}</p>
    </div>
  )
}
