/*
 * Shows one agent as a card with its name, its model, the accounts bound to it, and buttons for
 * settings and deletion. The card keeps no state of its own: it derives the accounts from the
 * groups it is given and reports clicks to its parent. The default agent looks different, has a
 * badge and can't be deleted from here.
 */
import { Bot, Settings, Trash2 } from "lucide-react"
import { Fragment } from "react"
import { useTranslation } from "react-i18next"
import type { AgentRecord } from "../../../common/host/agents.ts"
import { Badge } from "../../ui/badge.tsx"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { boundAccounts, type ChannelGroup } from "./bound-accounts.ts"
import { useModelName } from "./model/use-model-name.ts"

interface AgentCardProps {
  agent: AgentRecord
  /**
   * The groups for all agents. The card picks out its own accounts.
   */
  groups: ChannelGroup[]
  onSettings: () => void
  /**
   * Can be called only for an agent that isn't the default one, as the button is missing
   * otherwise.
   */
  onDelete: () => void
}

/**
 * `useModelName` is called inside the markup below. It is a hook, so that line must not move
 * behind a condition or into the loop over the accounts.
 */
export function AgentCard({ agent, groups, onSettings, onDelete }: AgentCardProps) {
  const { t } = useTranslation("agents")
  const { isDefault, name } = agent
  const accounts = boundAccounts(groups, agent.id)
  // With accounts, `channelsLine` gets an empty text, because the accounts follow as elements of
  // their own. Each but the last ends with a comma, and the space after it stands outside the span
  // so that the line can break there. The buttons of other agents are hidden by opacity alone:
  // they keep their place and can still get the keyboard focus, which makes them visible.
  return (
    <article
      aria-label={name}
      className={cx(
        "group/card flex gap-[12px] rounded-xl border border-line py-[12px] pr-[10px] pl-[14px]",
        isDefault ? "bg-accent-soft/40" : "bg-surface",
      )}
    >
      <span
        className={cx(
          "my-[5px] flex size-[30px] shrink-0 items-center justify-center rounded-full",
          isDefault ? "bg-accent-soft text-accent" : "bg-hover text-muted",
        )}
      >
        <Bot size={16} aria-hidden />
      </span>
      <div className="grid min-w-0 flex-1 grid-cols-[2fr_3fr] gap-x-[16px] max-page:grid-cols-1 text-[13px] leading-[20px] text-muted">
        <div className="flex min-h-[40px] min-w-0 items-center gap-[8px] max-page:flex-wrap">
          <h2 title={name} className="truncate text-[14px] font-medium text-ink">
            {name}
          </h2>
          {isDefault && <Badge tone="accent">{t("defaultBadge")}</Badge>}
        </div>
        <div className="min-w-0">
          <p className="wrap-anywhere">{t("modelLine", useModelName(agent))}</p>
          <p className="break-keep wrap-anywhere">
            {t("channelsLine", { channels: accounts.length ? "" : t("none") })}
            {accounts.map(({ key, channelName, label }, index) => (
              <Fragment key={key}>
                {/* Lines break between two accounts, and within one only if it is longer than a line. */}
                <span className="inline-block">
                  {channelName} · {label}
                  {index < accounts.length - 1 && ","}
                </span>{" "}
              </Fragment>
            ))}
          </p>
        </div>
      </div>
      <div
        className={cx(
          "flex h-[40px] w-[58px] items-center justify-end gap-[2px]",
          !isDefault && "opacity-0 group-hover/card:opacity-100 group-has-focus-visible/card:opacity-100",
        )}
      >
        {!isDefault && <IconButton icon={Trash2} label={t("deleteAgent")} onClick={onDelete} />}
        <IconButton icon={Settings} label={t("settings")} onClick={onSettings} />
      </div>
    </article>
  )
}
