import { join } from "node:path"
import { getBrantlixPackageRealDir } from "../../gateway/config/paths.ts"

/** Where the skills lie that ship with the gateway. */
export const getGatewaySkillsDir = () => join(getBrantlixPackageRealDir(), "skills")

/** The ones of them that stay. */
export const keptGatewaySkills: readonly string[] = ["skill-creator"]
