import { buildSettings } from "../../common/build-settings.ts"

/** Each has an environment variable that goes before the value of the build. */
const variables = {
  pythonMirrorUrl: "TESSRO_PYTHON_MIRROR_URL",
  packageIndexMirrorUrl: "TESSRO_PACKAGE_INDEX_MIRROR_URL",
  connectivityCheckUrl: "TESSRO_CONNECTIVITY_CHECK_URL",
} as const

/** "" when this version has none. A mirror's last slash belongs to its address. */
export const networkAddress = (name: keyof typeof variables): string =>
  process.env[variables[name]]?.trim() || buildSettings[name]
