/** What the one installation of the environment is for. Their texts are "defaultSkills.<id>". */
export const defaultSetupSkills = ["opencode", "python-env", "code-assist", "file-tools", "terminal"] as const

export type SetupSkill = (typeof defaultSetupSkills)[number]
