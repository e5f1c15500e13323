import { ExternalLink } from "lucide-react"
import { useTranslation } from "react-i18next"
import { buildSettings } from "../../../../common/build-settings.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import { LinkButton } from "../../../ui/link-button.tsx"
import { type ChannelType, metaOf } from "../catalog.ts"
import { useMetaText } from "../use-meta-text.ts"

export function HowToConnect({ channelType }: { channelType: ChannelType }) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  const { instructions, guide } = useMetaText(channelType)
  const { steps, isHidden } = metaOf(channelType)
  const site = isHidden ? buildSettings.brantlixDocumentationUrl : buildSettings.helpWikiUrl
  return (
    <section className="pb-[4px]">
      <div className="flex items-baseline justify-between gap-4">
        <h3 className="text-[13px] font-medium">{t("howToConnect")}</h3>
        {site && (
          <LinkButton
            className="inline-flex items-center gap-1 text-[13px]"
            onClick={() => hostApi.shell.openExternal(site + guide).catch(console.warn)}
          >
            {t("viewDocs")}
            <ExternalLink size={13} aria-hidden />
          </LinkButton>
        )}
      </div>
      <ol className="mt-[4px] list-decimal space-y-[2px] pl-[18px] text-[13px] text-muted">
        {instructions.slice(0, steps).map(step => (
          <li key={step} className="pl-1 wrap-anywhere">
            {step}
          </li>
        ))}
      </ol>
    </section>
  )
}
