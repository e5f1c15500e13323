/** What the composer knows in advance about the platform's own skills. */

/** Words that suggest a skill, by its name. */
export const skillKeywordMap: Readonly<Record<string, readonly string[]>> = {
  "lumarix-video-site-post": ["bilibili", "哔哩", "b站", "b 站"],
  "lumarix-short-video-post": ["douyin", "抖音"],
  "lumarix-image-studio": ["image-studio", "image2", "image 2", "图像", "图片", "视觉"],
  "lumarix-digital-persona": ["digital-persona", "数字人", "人设"],
  "lumarix-clip-video-post": ["kuaishou", "快手"],
  "lumarix-community-desk": ["community-desk", "社媒", "社交媒体"],
  "lumarix-voice-video-clone": ["synth", "clone", "克隆", "合成"],
  "lumarix-clip-pipeline": ["tiktok", "tik tok", "clip-pipeline"],
  "lumarix-reply-assistant": [
    "douyin",
    "wechat channels",
    "video account",
    "comment",
    "reply",
    "抖音",
    "视频号",
    "腾讯视频号",
    "评论",
    "回复",
  ],
  "lumarix-lifestyle-post": ["xiaohongshu", "小红书", "小红書"],
}

export const imageSkill = "lumarix-image-studio"
export const commentSkill = "lumarix-reply-assistant"

const publishingSkills = [
  "lumarix-video-site-post",
  "lumarix-short-video-post",
  "lumarix-clip-video-post",
  "lumarix-clip-pipeline",
  "lumarix-lifestyle-post",
]

const publishingGuidance =
  "This is a Lumarix social publishing skill selected by Tessro routing. Use it only for platform account login/checks, publishing/uploading posts or videos, or creating/submitting a publishing task. If the user only mentions the platform for research, news, strategy, analytics, copywriting, or a general question, do not start a publishing workflow; answer normally or ask what they want to publish. For publishing/task requests, quickly read SKILL.md and follow its workflow; do not answer from general social-platform API assumptions. Ask only for missing required account/file/title parameters."

const commentGuidance =
  "This is a social comment reply skill selected by Tessro routing. Use it only for explicit requests to find comments under Douyin or WeChat Channels videos and prepare or submit replies. Do not post comments without explicit user confirmation; prepare drafts first unless the user explicitly asks to send and confirms final content. If the user only asks for platform research, trend analysis, copywriting, or strategy, do not start browser comment operations."

/** Returns instructions for the agent that supplement those of the skill itself, or an empty text. */
export function guidanceFor(skillName: string): string {
  if (publishingSkills.includes(skillName)) return publishingGuidance
  return skillName === commentSkill ? commentGuidance : ""
}
