import { runStartAttempts, type StartSteps, type StepMarker } from "./start-attempts.ts"

export class GatewayStartupDeadlineError extends Error {
  override readonly name = "GatewayStartupDeadlineError"

  constructor(timeoutMs: number, step: string) {
    super(`Gateway startup timed out after ${timeoutMs}ms during ${step}`)
  }
}

interface Deadline {
  assertLifecycle: StepMarker
  onTimeout(step: string): void
}

/** Limits the duration of a start. The error names the step that was too slow. */
export async function runStartFlowWithDeadline(steps: StartSteps, { assertLifecycle, onTimeout }: Deadline) {
  const timeoutMs = steps.timings.startupTimeout
  const abort = new AbortController()
  let currentStep = "start"
  let timer: NodeJS.Timeout | undefined
  const deadline = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      onTimeout(currentStep)
      reject(new GatewayStartupDeadlineError(timeoutMs, currentStep))
      abort.abort()
    }, timeoutMs)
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
