import { RefreshCw } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { Page } from "../../core/layout/page.tsx"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { useIsGatewayLost } from "../../core/use-is-gateway-lost.ts"
import { Button } from "../../ui/button.tsx"
import { Callout } from "../../ui/callout.tsx"
import { cx } from "../../ui/cx.ts"
import { getPrimaryChannelTypes } from "./catalog.ts"
import { ChannelGroup, groupIdOf } from "./channel-group.tsx"
import { ChannelOffer, ChannelOffers } from "./channel-offer.tsx"
import { HealthBanner } from "./health-banner.tsx"
import { PageSection } from "./page-section.tsx"
import { sortChannels } from "./sort-channels.ts"
import { useConfigDialog } from "./use-config-dialog.tsx"
import { useDeletion } from "./use-deletion.tsx"
import { useTroubledHealth } from "./view/connection.ts"
import { useStatusRefresh } from "./view/use-status-refresh.ts"
import { useChannelsView } from "./view/view-store.ts"

/** Lists the connected messengers with their accounts, and those that can be connected. */
export function ChannelsPage() {
  const { t } = useTranslation("channels")
  const { view, loading, error, load } = useChannelsView()
  const isRunning = useGatewayStore(({ status }) => status.state === "running")
  const isGatewayLost = useIsGatewayLost()
  const health = useTroubledHealth()
  const channels = sortChannels(view?.channels ?? [])
  const offered = getPrimaryChannelTypes().filter(type => !channels.some(one => one.channelType === type))
  const list = useRef<HTMLDivElement>(null)
  /**
   * Moves the focus into the messenger's group, or to the first button below the heading: the one that was pressed is
   * gone.
   */
  const focusOn = (channelType: string) =>
    (document.getElementById(groupIdOf(channelType)) ?? list.current)?.querySelector("button")?.focus()
  const { connect, add, edit, dialog } = useConfigDialog(focusOn)
  const [askToDelete, confirmDialog] = useDeletion(focusOn)
  useStatusRefresh()

  const refresh = () => {
    load({ probe: true })
    useAgentsStore.getState().fetchAgents()
  }

  return (
    <>
      <Page
        data-testid="channels-page"
        isLoading={!view && !error}
        title={t("title")}
        subtitle={t("subtitle")}
        action={
          <Button variant="outline" disabled={!isRunning} onClick={refresh}>
            <RefreshCw
              size={14}
              aria-hidden
              className={cx(loading && "animate-spin [animation-delay:300ms]")}
            />
            {t("refresh")}
          </Button>
        }
      >
        <div ref={list} className="space-y-6">
          {(isGatewayLost || health || error) && (
            <div className="space-y-2.5">
              {isGatewayLost && <Callout tone="warn" title={t("gatewayWarning")} />}
              {health && <HealthBanner health={health} />}
              {error && <Callout tone="danger" title={error} />}
            </div>
          )}
          {channels.length > 0 && (
            <PageSection title={t("configured")}>
              <div className="space-y-2.5">
                {channels.map(channel => (
                  <ChannelGroup
                    key={channel.channelType}
                    channel={channel}
                    onAdd={() => add(channel)}
                    onEdit={account => edit(channel, account)}
                    onDelete={account => askToDelete({ channel, account })}
                  />
                ))}
              </div>
            </PageSection>
          )}
          {offered.length > 0 && (
            <PageSection title={t("supportedChannels")}>
              <ChannelOffers>
                {offered.map(type => (
                  <ChannelOffer key={type} channelType={type} onChoose={() => connect(type)} />
                ))}
              </ChannelOffers>
            </PageSection>
          )}
        </div>
      </Page>
      {dialog}
      {confirmDialog}
    </>
  )
}
