import { Download, PackageCheck } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import { Spinner } from "../../ui/spinner.tsx"
import { useUpdatesStore } from "../stores/updates.ts"

/** Shows the state of an update, with a button for its next step: the download or the installation. */
export function UpdateShortcut({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation("settings", { keyPrefix: "updates" })
  const { status, updateInfo, progress, downloadUpdate, installUpdate } = useUpdatesStore()
  if (status !== "available" && status !== "downloading" && status !== "downloaded") return null

  const version = updateInfo?.version || t("toast.unknownVersion")
  const percent = status === "downloading" && progress ? ` ${Math.round(progress.percent)}%` : ""
  const state = t(`status.${status}`, { version }) + percent
  const step = {
    available: {
      icon: <Download size={16} aria-hidden className="shrink-0" />,
      label: t("action.download"),
      run: downloadUpdate,
    },
    downloading: { icon: <Spinner className="mx-px" />, label: t("action.downloading"), run: undefined },
    downloaded: {
      icon: <PackageCheck size={16} aria-hidden className="shrink-0" />,
      label: t("action.install"),
      run: installUpdate,
    },
  }[status]
  return (
    <div className="shrink-0 px-[9px] pb-1">
      <button
        type="button"
        data-testid="sidebar-update-quick-action"
        disabled={!step.run}
        onClick={step.run}
        aria-label={state}
        title={state}
        className={cx(
          "flex min-h-[28px] w-full items-center gap-[8px] rounded-lg bg-accent-soft py-1.5 text-left text-accent enabled:hover:brightness-95",
          collapsed ? "justify-center" : "px-[9px]",
        )}
      >
        {step.icon}
        {!collapsed && (
          <span className="min-w-0">
            <span className="block truncate text-[13px] font-medium">{step.label}</span>
            <span className="block truncate text-[11px] tabular-nums">{state}</span>
          </span>
        )}
      </button>
    </div>
  )
}
