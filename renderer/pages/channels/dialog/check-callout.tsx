import { useTranslation } from "react-i18next"
import { Callout } from "../../../ui/callout.tsx"
import { reasonText } from "../reason-text.ts"
import type { CheckResult } from "./check-result.ts"

/** Shows the result of checking the credentials. */
export function CheckCallout({ valid, errors, warnings }: CheckResult) {
  const { t } = useTranslation("channels", { keyPrefix: "dialog" })
  return (
    <div ref={element => element?.scrollIntoView({ block: "nearest" })}>
      <Callout tone={valid ? "ok" : "danger"} title={t(valid ? "credentialsVerified" : "validationFailed")}>
        <Lines texts={valid ? warnings : errors} />
        {!valid && warnings.length > 0 && (
          <>
            <div className="mt-1 font-medium">{t("warnings")}</div>
            <Lines texts={warnings} />
          </>
        )}
      </Callout>
    </div>
  )
}

const Lines = ({ texts }: { texts: string[] }) => (
  <ul>
    {texts.map(text => (
      <li key={text}>{reasonText(text)}</li>
    ))}
  </ul>
)
