import { useEffect, useState } from "react"
import { useTranslation } from "react-i18next"
import { hostApi } from "../../../core/host/host-api.ts"
import { platform } from "../../../core/platform.ts"
import { Button } from "../../../ui/button.tsx"
import { copyText } from "../../../ui/copy-text.ts"
import { Tool } from "./tool.tsx"
import { ValueField } from "./value-field.tsx"

interface CliCommandState {
  command: string
  /** Why the command is unavailable. */
  error: string
}

/** Loads the command that runs the gateway's command-line tool, again each time developer mode is switched. */
export function useCliCommand(devMode: boolean): CliCommandState {
  const [state, setState] = useState<CliCommandState>({ command: "", error: "" })
  // biome-ignore lint/correctness/useExhaustiveDependencies: `devMode` only triggers another request.
  useEffect(() => {
    let isNewest = true
    readCommand().then(loaded => isNewest && setState(loaded))
    return () => {
      isNewest = false
    }
  }, [devMode])
  return state
}

async function readCommand(): Promise<CliCommandState> {
  try {
    const response = await hostApi.brantlix.getCliCommand()
    if (response?.success && response.command) return { command: response.command, error: "" }
    return { command: "", error: (!response?.success && response?.error) || "Brantlix CLI unavailable" }
  } catch (error) {
    return { command: "", error: String(error) }
  }
}

export function CliCommand({ command, error }: CliCommandState) {
  const { t } = useTranslation(["settings", "common"])
  const label = t("developer.cli")
  return (
    <Tool
      label={label}
      description={
        <>
          {t("developer.cliDesc")}
          {platform() === "win32" && <div>{t("developer.cliPowershell")}</div>}
        </>
      }
      buttons={
        <Button
          variant="outline"
          size="sm"
          disabled={!command}
          onClick={() =>
            copyText(command, t("developer.cmdCopied"), error => `Failed to copy command: ${error}`)
          }
        >
          {t("common:actions.copy")}
        </Button>
      }
    >
      <ValueField label={label} value={command} placeholder={error || t("developer.cmdUnavailable")} />
    </Tool>
  )
}
