import { join } from "node:path"
import { getBrantlixHome, getBrantlixSkillsDir } from "../../config/paths.ts"
import { runCachedMaintenanceTask } from "../../maintenance/cache/run-cached.ts"
import { dirSignature } from "../../maintenance/cache/signatures.ts"
import { cleanStraySkillSymlinks } from "../../maintenance/cleanups/skill-links.ts"
import type { MaintenanceStep } from "../types.ts"

const name = "skills-symlink-cleanup"

export const cleanSkillsStep: MaintenanceStep = {
  timing: "skillsCleanupMs",
  async run({ maintenance, packageDir }) {
    const skillsDir = getBrantlixSkillsDir()
    const workspaceSkillsDir = join(getBrantlixHome(), "workspace", "skills")
    maintenance[name] = await runCachedMaintenanceTask({
      name,
      packageDir,
      readInputs: () => ({
        skillsDir,
        skillsDirSignature: dirSignature(skillsDir),
        workspaceSkillsDir,
        workspaceSkillsDirSignature: dirSignature(workspaceSkillsDir),
      }),
      run: () => cleanStraySkillSymlinks().failed === 0,
    })
  },
  onFailure: { warn: "Failed to clean .agents/skills-targeted skill symlinks:" },
}
