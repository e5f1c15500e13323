import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { CronJobView } from "../../../common/host/cron.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { useCronStore } from "./cron-store.ts"

interface DeleteJobDialogProps {
  job: CronJobView | null
  onClose: () => void
  /** Called after the dialog has closed, to move the focus: the button that opened the dialog is gone with its card. */
  onDeleted: () => void
}

export function DeleteJobDialog({ job, onClose, onDeleted }: DeleteJobDialogProps) {
  const { t } = useTranslation(["cron", "common"])
  const deleteJob = useCronStore(store => store.deleteJob)
  const confirm = async () => {
    if (!job) return
    await deleteJob(job.id)
    toast.success(t("toast.deleted"))
    flushSync(onClose)
    onDeleted()
  }
  return (
    <ConfirmDialog
      open={job !== null}
      variant="destructive"
      title={t("common:actions.confirm")}
      message={t("card.deleteConfirm")}
      confirmLabel={t("common:actions.delete")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={confirm}
      onCancel={onClose}
      onError={() => toast.error(t("toast.failedDelete"))}
    />
  )
}
