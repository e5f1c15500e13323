import { currentConfig } from "../../config/config.ts"

/** Whether the settings let commands run where nobody can be asked. */
export function allowsUnattendedExec(): boolean {
  const { security, ask } = currentConfig().tools?.exec ?? {}
  return security === "full" && ask === "off"
}
