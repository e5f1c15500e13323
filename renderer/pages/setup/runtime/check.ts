/** The state of one row of the environment check. */
export interface Check {
  status: "checking" | "success" | "error"
  message: string
}

export const checking = (message = ""): Check => ({ status: "checking", message })
export const success = (message: string): Check => ({ status: "success", message })
export const failure = (message: string): Check => ({ status: "error", message })
