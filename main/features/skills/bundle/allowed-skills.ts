/** The platform's own skills. Nothing else in the bundle is installed. */
export const allowedSkills: readonly string[] = [
  "lumarix-video-site-post",
  "lumarix-short-video-post",
  "lumarix-image-studio",
  "lumarix-digital-persona",
  "lumarix-clip-video-post",
  "lumarix-reply-assistant",
  "lumarix-community-desk",
  "lumarix-clip-pipeline",
  "lumarix-speaking-avatar",
  "lumarix-channel-video-post",
  "lumarix-lifestyle-post",
  "search-visibility-report",
  "competitor-research",
  "lifestyle-post-insights",
]
