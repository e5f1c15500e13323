import { buildSettings } from "../../common/build-settings.ts"

/** The environment variables that override the values of the build. */
const variables = {
  pythonMirrorUrl: "TESSRO_PYTHON_MIRROR_URL",
  packageIndexMirrorUrl: "TESSRO_PACKAGE_INDEX_MIRROR_URL",
  connectivityCheckUrl: "TESSRO_CONNECTIVITY_CHECK_URL",
} as const

/** Returns "" if this version has no such URL. The slash at the end of a mirror's URL is part of it. */
export const networkUrl = (name: keyof typeof variables): string =>
  process.env[variables[name]]?.trim() || buildSettings[name]
