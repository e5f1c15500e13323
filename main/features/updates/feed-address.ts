import { buildSettings } from "../../../common/build-settings.ts"
import { channelOfVersion } from "../../../common/release-feed.ts"

/** Where the releases of a version's channel are, or "" when this build knows no place. */
export function feedAddress(version: string, env = process.env): string {
  const base = env.TESSRO_UPDATE_FEED_BASE_URL || buildSettings.updateFeedUrl
  return base && `${base}/${channelOfVersion(version)}/`
}
