import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { DoctorMode, DoctorResult } from "../../../../common/host/app.ts"
import { describeAppError } from "../../../core/errors.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** Runs the gateway's `doctor` command, which finds and repairs faults. The buttons allow one run at a time. */
export function useDoctor() {
  const { t } = useTranslation("settings", { keyPrefix: "developer" })
  const [running, setRunning] = useState<DoctorMode | null>(null)
  const [result, setResult] = useState<DoctorResult | null>(null)

  const run = async (mode: DoctorMode) => {
    setRunning(mode)
    const response = await hostApi.app
      .brantlixDoctor(mode)
      .catch(error => failedResult(mode, describeAppError(error)))
    setResult(response)
    setRunning(null)
    const isFix = mode === "fix"
    if (response.success) toast.success(t(isFix ? "doctorFixSucceeded" : "doctorSucceeded"))
    else toast.error(response.error || t(isFix ? "doctorFixFailed" : "doctorFailed"))
  }

  return { running, result, run }
}

const failedResult = (mode: DoctorMode, error: string): DoctorResult => ({
  mode,
  success: false,
  exitCode: null,
  stdout: "",
  stderr: "",
  command: "brantlix doctor",
  cwd: "",
  durationMs: 0,
  error,
})
