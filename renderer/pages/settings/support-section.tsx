import { Clock, type LucideIcon, Phone } from "lucide-react"
import { QRCodeSVG } from "qrcode.react"
import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { buildSettings } from "../../../common/build-settings.ts"
import { Section } from "../../ui/section.tsx"

/** Shows how to reach the support. Returns null in a build without any contact. */
export function SupportSection() {
  const { t } = useTranslation("settings", { keyPrefix: "customerService" })
  const { supportPhone, supportUrl } = buildSettings
  if (!supportPhone && !supportUrl) return null
  return (
    <Section title={t("title")} data-testid="customer-service-section">
      <div className="p-3.5">
        {supportUrl && <p className="mb-3 text-[13px] text-muted">{t("scanHint")}</p>}
        <div className="flex flex-wrap items-center gap-x-8 gap-y-4">
          {supportUrl && (
            // Dark on white in the dark theme, too: some phones can't read an inverted QR code.
            <QRCodeSVG
              value={supportUrl}
              title={t("qrAlt")}
              size={132}
              marginSize={3}
              className="rounded-lg border border-line"
            />
          )}
          <div className="flex flex-col gap-4">
            {supportPhone && (
              <Contact icon={Phone} label={t("phoneLabel")}>
                <div className="font-semibold text-[20px] leading-7">{supportPhone}</div>
              </Contact>
            )}
            <Contact icon={Clock} label={t("workHoursLabel")}>
              <div>{t("workHoursValue")}</div>
              <div className="text-[12px] text-muted">{t("holidayNote")}</div>
            </Contact>
          </div>
        </div>
      </div>
    </Section>
  )
}

const Contact = ({
  icon: Icon,
  label,
  children,
}: {
  icon: LucideIcon
  label: string
  children: ReactNode
}) => (
  <div className="flex gap-2.5">
    <Icon size={16} aria-hidden className="mt-[2px] shrink-0 text-muted" />
    <div>
      <div className="text-[13px] text-muted">{label}</div>
      {children}
    </div>
  </div>
)
