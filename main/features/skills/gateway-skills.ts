import { join } from "node:path"
import { getBrantlixPackageRealDir } from "../../gateway/config/paths.ts"

/** Returns the folder of the skills that ship with the gateway. */
export const getGatewaySkillsDir = () => join(getBrantlixPackageRealDir(), "skills")

/** The gateway's skills that Tessro keeps. All others are removed. */
export const keptGatewaySkills: readonly string[] = ["skill-creator"]
