/** Recognises requests that plainly ask for one of the platform's skills without naming it. */

const requestWords = "生成 图片 图像 参考图 改图 画 设计 创作 帮我 请 使用 用".split(" ")
const imageModel = /(?<![a-z0-9])image\s*2(?![a-z0-9])/i
/** Finds "画一只猫的LOGO": a verb such as "draw", and at most 12 characters later a noun such as "logo". */
const wantedImage =
  /(?:生成|画|绘制|创作|制作|设计).{0,12}(?:图片|图像|海报|插画|头像|壁纸|封面|照片|图标|logo)/is

export function asksForImage(request: string): boolean {
  const text = request.trim()
  const match = imageModel.exec(text)
  const rest = text.replace(imageModel, "")
  return match?.index === 0 || (match !== null && hasOne(rest, requestWords)) || wantedImage.test(text)
}

const videoServices = ["douyin", "wechat channel", "video account", "channels video", "抖音", "视频号"]
const comments = ["comment", "评论"]
const replies = ["reply", "replies", "respond", "response", "answer", "回复", "回评", "互动"]

export function asksForCommentReply(request: string): boolean {
  const text = request.toLowerCase()
  return [videoServices, comments, replies].every(words => hasOne(text, words))
}

export const mentionsSkill = (request: string) => /\bskill\b|技能/i.test(request)

const hasOne = (text: string, words: readonly string[]) => words.some(word => text.includes(word))
