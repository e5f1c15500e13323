import { useTranslation } from "react-i18next"
import type { DoctorResult } from "../../../../common/host/app.ts"
import { Badge } from "../../../ui/badge.tsx"
import { ProgramOutput } from "../program-output.tsx"

const outcomes = {
  diagnose: { ok: "doctorOk", faulty: "doctorIssue" },
  fix: { ok: "doctorFixOk", faulty: "doctorFixIssue" },
} as const

export function DoctorFindings({ result }: { result: DoctorResult }) {
  const { t } = useTranslation("settings", { keyPrefix: "developer" })
  const { mode, success, exitCode, durationMs, command, cwd, error, stdout, stderr } = result
  const facts = [
    [t("doctorCommand"), command],
    [t("doctorWorkingDir"), cwd || "-"],
    [t("doctorError"), error],
  ]
  return (
    <>
      <div className="flex gap-2">
        <Badge tone={success ? "ok" : "danger"}>{t(outcomes[mode][success ? "ok" : "faulty"])}</Badge>
        <Badge>{`${t("doctorExitCode")}: ${exitCode}`}</Badge>
        <Badge>{`${t("doctorDuration")}: ${Math.round(durationMs)}ms`}</Badge>
      </div>
      <div className="mt-2 text-[13px] text-muted wrap-anywhere">
        {facts.map(
          ([name, value]) =>
            value && (
              <div key={name}>
                {name}: <span className="font-mono text-[12px]">{value}</span>
              </div>
            ),
        )}
      </div>
      <div className="mt-2 grid grid-cols-2 gap-4">
        <Output title={t("doctorStdout")} text={stdout} />
        <Output title={t("doctorStderr")} text={stderr} />
      </div>
    </>
  )
}

/** Characters. The doctor can print up to 10 MiB, which would block the page. "Copy" copies all of it. */
const maxShownLength = 20_000

function Output({ title, text }: { title: string; text: string }) {
  const { t } = useTranslation("settings")
  const output = text.trim()
  return (
    <div className="flex min-w-0 flex-col">
      <h3 className="mb-1 text-[13px]">{title}</h3>
      <ProgramOutput aria-label={title} className="max-h-[200px] flex-1">
        {output.length > maxShownLength && "…"}
        {output.slice(-maxShownLength) || t("developer.doctorOutputEmpty")}
      </ProgramOutput>
    </div>
  )
}
