import { useId } from "react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../../common/host/agents.ts"
import { ChannelIcon } from "../../channels/channel-icon.tsx"
import { reasonText } from "../../channels/reason-text.ts"
import { boundAccounts, type ChannelGroup } from "../bound-accounts.ts"

/** Lists the messenger accounts that the agent answers. They are assigned on the channels page. */
export function AgentChannels({ agent, groups }: { agent: AgentRecord; groups: ChannelGroup[] }) {
  const { t } = useTranslation("agents", { keyPrefix: "settingsDialog" })
  const headingId = useId()
  const accounts = boundAccounts(groups, agent.id)
  return (
    <section aria-labelledby={headingId}>
      <h3 id={headingId} className="text-[13px] font-medium">
        {t("channelsTitle")}
      </h3>
      <p className="mt-0.5 text-[13px] text-balance text-muted">{t("channelsDescription")}</p>
      {accounts.length ? (
        <ul className="mt-2 divide-y divide-line rounded-xl border border-line">
          {accounts.map(({ key, channelType, channelName, label, id, lastError }) => (
            <li key={key} className="flex gap-3 px-3.5 py-2.5">
              <span className="mt-px flex text-muted">
                <ChannelIcon channelType={channelType} size={18} />
              </span>
              <div className="min-w-0">
                <div className="truncate leading-5 font-medium">{label}</div>
                <div className="truncate text-[13px] text-muted">
                  {channelName} · {id}
                </div>
                {lastError && (
                  <div className="mt-0.5 text-[13px] text-danger wrap-anywhere">{reasonText(lastError)}</div>
                )}
              </div>
            </li>
          ))}
        </ul>
      ) : (
        <p className="mt-2 rounded-xl border border-line px-3.5 py-2.5 text-[13px] text-muted">
          {t(agent.channelTypes.length ? "channelsManagedInChannels" : "noChannels")}
        </p>
      )}
    </section>
  )
}
