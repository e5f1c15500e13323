import { runStartAttempts, type StartSteps, type StepMarker } from "./start-attempts.ts"

export class GatewayStartupDeadlineError extends Error {
  override readonly name = "GatewayStartupDeadlineError"

  constructor(deadlineMs: number, step: string) {
    super(`Gateway startup timed out after ${deadlineMs}ms during ${step}`)
  }
}

interface Deadline {
  assertLifecycle: StepMarker
  onDeadline(step: string): void
}

/** Limits the duration of a start. The error names the step that was too slow. */
export async function runStartFlowWithDeadline(steps: StartSteps, { assertLifecycle, onDeadline }: Deadline) {
  const deadlineMs = steps.timings.startupDeadline
  const abort = new AbortController()
  let currentStep = "start"
  let timer: NodeJS.Timeout | undefined
  const deadline = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      onDeadline(currentStep)
      reject(new GatewayStartupDeadlineError(deadlineMs, currentStep))
      abort.abort()
    }, deadlineMs)
  })
  const mark = (step: string) => {
    currentStep = step
    assertLifecycle(step)
  }
  try {
    await Promise.race([runStartAttempts(steps, mark, abort.signal), deadline])
  } finally {
    clearTimeout(timer)
    abort.abort()
  }
}
