import { homedir } from "node:os"
import { join, resolve } from "node:path"

/** Expands a leading `~` and makes the path absolute. Returns undefined for an empty or blank text. */
export function expandPath(value: string | undefined): string | undefined {
  const text = value?.trim()
  if (!text) return undefined
  return resolve(text.replace(/^~(?=$|[/\\])/, homedir()))
}

/**
 * The gateway's fixed folder. Devices, tasks, skills, logs and messengers' files stay here even if the state is stored
 * elsewhere.
 */
export const gatewayDir = () => join(homedir(), ".brantlix")

export const stateDir = () => expandPath(process.env.BRANTLIX_STATE_DIR) ?? gatewayDir()

export const configFile = () =>
  expandPath(process.env.BRANTLIX_CONFIG_PATH) ?? join(stateDir(), "brantlix.json")

export const statePath = (...parts: string[]) => join(stateDir(), ...parts)
export const gatewayPath = (...parts: string[]) => join(gatewayDir(), ...parts)

/** The folders with skills for all agents, by source. */
export const sharedSkills = () => ({
  "agents-skills-personal": join(homedir(), ".agents", "skills"),
  "brantlix-managed": gatewayPath("skills"),
})
