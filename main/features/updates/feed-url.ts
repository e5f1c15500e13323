import { buildSettings } from "../../../common/build-settings.ts"
import { channelOfVersion } from "../../../common/release-feed.ts"

/** Returns the URL of the releases in a version's channel, or "" if none is set. */
export function feedUrl(version: string, env = process.env): string {
  const base = env.TESSRO_UPDATE_FEED_BASE_URL || buildSettings.updateFeedUrl
  return base && `${base}/${channelOfVersion(version)}/`
}
