import { Bot, Check, X } from "lucide-react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import type { CronJobView } from "../../../common/host/cron.ts"
import { formatRelativeTime } from "../../core/format.ts"
import { formatTime } from "../../core/format-time.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { ChannelIcon } from "../channels/channel-icon.tsx"
import { getAccountDisplayName, getChannelDisplayName } from "../channels/channel-names.ts"
import type { DeliveryChannel } from "./delivery-channels.ts"
import { useNextRun } from "./use-next-run.ts"

/** Shows where the result goes, the last and the next run, and the agent. */
export function JobFacts({ job, channels }: { job: CronJobView; channels: DeliveryChannel[] }) {
  const { t } = useTranslation("cron", { keyPrefix: "card" })
  const { delivery, lastRun, agentId } = job
  const agent = useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId)?.name ?? agentId)
  const { now, next } = useNextRun(job)
  return (
    <div className="mt-[8px] flex flex-wrap gap-x-[16px] gap-y-[4px] pl-[19px] text-[12px] text-faint">
      {delivery.mode === "announce" && delivery.channel && (
        <Fact icon={<ChannelIcon channelType={delivery.channel} />}>
          {[getChannelDisplayName(delivery.channel), accountOrRecipient(delivery, channels)]
            .filter(Boolean)
            .join(" · ")}
        </Fact>
      )}
      {lastRun && (
        <Fact
          icon={
            lastRun.success ? (
              <Check size={13} aria-hidden className="shrink-0 text-ok" />
            ) : (
              <X size={13} aria-hidden className="shrink-0 text-danger" />
            )
          }
        >
          {t("last")}: {formatRelativeTime(new Date(lastRun.time), now)}
        </Fact>
      )}
      {next && (
        <Fact>
          {t("next")}: {formatTime(next)}
        </Fact>
      )}
      <Fact icon={<Bot size={13} aria-hidden className="shrink-0" />}>{agent}</Fact>
    </div>
  )
}

function accountOrRecipient(
  { channel, accountId, to }: CronJobView["delivery"],
  channels: DeliveryChannel[],
) {
  const accounts = channels.find(({ channelType }) => channelType === channel)?.accounts
  const account = accounts?.find(known => known.accountId === accountId)
  return account ? getAccountDisplayName(account) : to
}

const Fact = ({ icon, children }: { icon?: ReactNode; children: ReactNode }) => (
  <span className="inline-flex min-w-0 items-center gap-1.5">
    {icon}
    <span className="truncate">{children}</span>
  </span>
)
