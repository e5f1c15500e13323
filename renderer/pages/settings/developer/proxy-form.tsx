import { RefreshCw } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { Row } from "../../../ui/section.tsx"
import { Switch } from "../../../ui/switch.tsx"
import { FixedWidthButton } from "../fixed-width-button.tsx"
import type { useProxyForm } from "./use-proxy-form.ts"

const exampleServer = "http://127.0.0.1:7890"

const fields = [
  { id: "proxy-server", name: "proxyServer", text: "proxyServer", example: exampleServer },
  { id: "proxy-http-server", name: "proxyHttpServer", text: "proxyHttpServer", example: exampleServer },
  { id: "proxy-https-server", name: "proxyHttpsServer", text: "proxyHttpsServer", example: exampleServer },
  {
    id: "proxy-all-server",
    name: "proxyAllServer",
    text: "proxyAllServer",
    example: "socks5://127.0.0.1:7891",
  },
  {
    id: "proxy-bypass",
    name: "proxyBypassRules",
    text: "proxyBypass",
    example: "<local>;localhost;127.0.0.1;::1",
  },
] as const

export function ProxyForm({ drafts, isDirty, isSaving, save, change }: ReturnType<typeof useProxyForm>) {
  const { t } = useTranslation(["settings", "common"])
  return (
    <div data-testid="settings-proxy-section">
      <Row label="Gateway Proxy" description={t("gateway.proxyDesc")}>
        {labelId => (
          <Switch
            checked={drafts.proxyEnabled}
            onChange={proxyEnabled => change({ proxyEnabled })}
            aria-labelledby={labelId}
            data-testid="settings-proxy-toggle"
          />
        )}
      </Row>
      <div className="-mt-0.5 px-3.5 pb-3.5">
        <div className="flex items-center justify-between gap-6">
          <p className="text-pretty text-[12px] text-muted leading-[17px]">{t("gateway.proxyRestartNote")}</p>
          <FixedWidthButton
            icon={RefreshCw}
            isWorking={isSaving}
            work={t("common:status.saving")}
            disabled={!isSaving && !isDirty}
            data-testid="settings-proxy-save-button"
            onClick={save}
          >
            {t("common:actions.save")}
          </FixedWidthButton>
        </div>
        {drafts.proxyEnabled && (
          <div className="mt-3 grid grid-cols-2 gap-x-4 gap-y-3 [&_label]:font-normal">
            {fields.map(({ id, name, text, example }) => (
              <Field
                key={id}
                id={id}
                className={id === "proxy-bypass" ? "col-span-2" : undefined}
                label={t(`gateway.${text}`)}
                help={t(`gateway.${text}Help`)}
              >
                {control => (
                  <Input
                    {...control}
                    className="[&>input]:font-mono [&>input]:text-[12px]"
                    spellCheck={false}
                    placeholder={(name !== "proxyBypassRules" && drafts.proxyServer.trim()) || example}
                    value={drafts[name]}
                    onChange={event => change({ [name]: event.target.value })}
                  />
                )}
              </Field>
            ))}
          </div>
        )}
      </div>
    </div>
  )
}
