import { once } from "node:events"
import { afterEach, beforeEach, vi } from "vitest"
import { shell } from "../../../shell/fake-shell.ts"
import { logger } from "../../core/logger.ts"
import type { SignIn } from "../sign-in/sign-in.ts"

/** Registers the application with both vendors, and moves their services to `url`. */
export function signInService(url: string) {
  const opened: string[] = []
  const running: SignIn[] = []
  beforeEach(() => {
    opened.length = 0
    for (const name of ["OPENAI_SIGN_IN", "MINIMAX", "MINIMAX_CN"]) vi.stubEnv(`TESSRO_${name}_URL`, url)
    for (const name of ["OPENAI", "MINIMAX"]) vi.stubEnv(`TESSRO_${name}_CLIENT_ID`, "tessro")
    vi.spyOn(shell, "openExternal").mockImplementation(async address => void opened.push(address))
    for (const level of ["info", "error"] as const) vi.spyOn(logger, level).mockReturnValue()
  })
  afterEach(() => {
    for (const signIn of running.splice(0)) signIn.stopFlow()
  })
  return {
    /** The URLs that were opened in the user's browser. */
    opened,
    /** Returns a list to which the sign-in's events are added. */
    recordEvents(signIn: SignIn): unknown[][] {
      running.push(signIn)
      const events: unknown[][] = []
      for (const event of ["oauth:code", "oauth:success", "oauth:error"] as const) {
        signIn.on(event, payload => void events.push([event, payload]))
      }
      return events
    },
  }
}

/** Resolves with the id of the account, or the error's message. */
export const outcomeOf = (signIn: SignIn): Promise<string> =>
  Promise.race([
    once(signIn, "oauth:success").then(([{ accountId }]) => accountId),
    once(signIn, "oauth:error").then(([{ message }]) => message),
  ])
