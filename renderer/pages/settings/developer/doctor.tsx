import { useTranslation } from "react-i18next"
import type { DoctorMode, DoctorResult } from "../../../../common/host/app.ts"
import { Button } from "../../../ui/button.tsx"
import { copyText } from "../../../ui/copy-text.ts"
import { FixedWidthButton } from "../fixed-width-button.tsx"
import { DoctorFindings } from "./doctor-findings.tsx"
import { Tool } from "./tool.tsx"
import type { useDoctor } from "./use-doctor.ts"

export function Doctor({ running, result, run }: ReturnType<typeof useDoctor>) {
  const { t } = useTranslation(["settings", "common"])
  const runButton = (mode: DoctorMode, label: string) => (
    <FixedWidthButton
      isWorking={running === mode}
      disabled={running !== null && running !== mode}
      work={t("common:status.running")}
      onClick={() => run(mode)}
    >
      {label}
    </FixedWidthButton>
  )
  return (
    <Tool
      label={t("developer.doctor")}
      description={withCode(t("developer.doctorDesc"))}
      buttons={
        <>
          {runButton("diagnose", t("developer.runDoctor"))}
          {runButton("fix", t("developer.runDoctorFix"))}
          <Button
            variant="outline"
            size="sm"
            disabled={!result}
            onClick={() =>
              result &&
              copyText(
                asText(result, t("developer.doctorOutputEmpty")),
                t("developer.doctorCopied"),
                error => `Failed to copy doctor output: ${error}`,
              )
            }
          >
            {t("common:actions.copy")}
          </Button>
        </>
      }
    >
      {result && <DoctorFindings result={result} />}
    </Tool>
  )
}

const asText = ({ command, cwd, exitCode, durationMs, stdout, stderr }: DoctorResult, empty: string) =>
  [
    `command: ${command}`,
    `cwd: ${cwd}`,
    `exitCode: ${exitCode}`,
    `durationMs: ${durationMs}`,
    "",
    "[stdout]",
    stdout.trim() || empty,
    "",
    "[stderr]",
    stderr.trim() || empty,
  ].join("\n")

/** Shows the parts of a text between backticks as code. */
const withCode = (text: string) =>
  text.split("`").map((part, index) =>
    index % 2 ? (
      <code key={part} className="font-mono text-[12px]">
        {part}
      </code>
    ) : (
      part
    ),
  )
