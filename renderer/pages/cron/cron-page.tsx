import { Clock, Plus, RefreshCw } from "lucide-react"
import { useCallback, useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import type { CronJobInput, CronJobView } from "../../../common/host/cron.ts"
import { Page } from "../../core/layout/page.tsx"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useIsGatewayLost } from "../../core/use-is-gateway-lost.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { EmptyState } from "../../ui/empty-state.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { useCronStore } from "./cron-store.ts"
import { DeleteJobDialog } from "./delete-job-dialog.tsx"
import { useDeliveryChannels } from "./delivery-channels.ts"
import { CronTaskDialog } from "./dialog/task-dialog.tsx"
import { CronJobCard } from "./job-card.tsx"
import { JobCounts } from "./job-counts.tsx"

export function CronPage() {
  const { t } = useTranslation("cron")
  const { jobs, loading, isLoaded, error, fetchJobs, createJob, updateJob } = useCronStore()
  const running = useGatewayStore(({ status }) => status.state === "running")
  const isGatewayLost = useIsGatewayLost()
  // Also true while the gateway starts, when an empty list would wrongly say that there are no tasks.
  const isLoading = loading || !(isLoaded || isGatewayLost || error || jobs.length)
  const delivery = useDeliveryChannels()
  // `opening` is the dialog's key: each opening mounts a new dialog, which starts with the task's current values.
  const [editor, setEditor] = useState<{ opening: number; open: boolean; job?: CronJobView }>()
  const [deleting, setDeleting] = useState<CronJobView | null>(null)
  const newTaskButton = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    if (running) fetchJobs()
  }, [running, fetchJobs])

  const edit = useCallback(
    (job?: CronJobView) => setEditor(last => ({ opening: (last?.opening ?? 0) + 1, open: true, job })),
    [],
  )
  const save = async (input: Partial<CronJobInput>) => {
    if (editor?.job) await updateJob(editor.job.id, input)
    // A new task has all fields. Only an existing one can keep its schedule, which the form then leaves out.
    else await createJob(input as CronJobInput)
  }
  const refresh = () => {
    fetchJobs()
    delivery.load()
  }

  return (
    <>
      <Page
        data-testid="cron-page"
        isLoading={isLoading}
        title={t("title")}
        subtitle={t("subtitle")}
        action={
          <div className="flex items-center gap-1.5">
            <IconButton icon={RefreshCw} label={t("refresh")} disabled={!running} onClick={refresh} />
            <Button
              ref={newTaskButton}
              data-testid="cron-new-task-button"
              disabled={!running}
              onClick={() => edit()}
            >
              <Plus size={15} aria-hidden />
              {t("newTask")}
            </Button>
          </div>
        }
      >
        <div className="flex flex-col gap-[9px]">
          {isGatewayLost && <Callout tone="warn" title={t("gatewayWarning")} />}
          {error && <Callout tone="danger" title={error} />}
          {(isLoaded || jobs.length > 0) && <JobCounts jobs={jobs} />}
          {isLoaded && jobs.length === 0 && (
            <EmptyState
              icon={Clock}
              title={t("empty.title")}
              action={
                <Button disabled={!running} onClick={() => edit()}>
                  {t("empty.create")}
                </Button>
              }
            >
              {t("empty.description")}
            </EmptyState>
          )}
          {jobs.map(job => (
            <CronJobCard
              key={job.id}
              job={job}
              channels={delivery.channels}
              disabled={!running}
              onEdit={edit}
              onDelete={setDeleting}
            />
          ))}
        </div>
      </Page>
      {editor && (
        <CronTaskDialog
          key={editor.opening}
          open={editor.open}
          job={editor.job}
          channels={delivery.channels}
          disabled={!running}
          // A slow save can end when the dialog is already open for another task.
          onClose={() => setEditor(now => (now === editor ? { ...editor, open: false } : now))}
          onSave={save}
        />
      )}
      <DeleteJobDialog
        job={deleting}
        onClose={() => setDeleting(null)}
        onDeleted={() => newTaskButton.current?.focus()}
      />
    </>
  )
}
