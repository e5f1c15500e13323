/** The skills that the wizard lists. Only "python-env" has to be installed. Their texts are `defaultSkills.<id>`. */
export const defaultSetupSkills = ["opencode", "python-env", "code-assist", "file-tools", "terminal"] as const

/** These ship with Tessro, so they work even if the installation has failed. */
export const shippedSkills: readonly SetupSkill[] = defaultSetupSkills.filter(skill => skill !== "python-env")

export type SetupSkill = (typeof defaultSetupSkills)[number]
