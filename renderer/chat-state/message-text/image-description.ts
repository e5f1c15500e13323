const marker = /\[image\]/i
const userTextLine = /^User text:/im
const envelope = /^User text:\s*\n([\s\S]*?)(?:\nDescription:\s*\n[\s\S]*)?$/i

/**
 * For a model that sees no pictures the gateway sends the user's text together with a description of them. Only the
 * user's text is shown. A "Description:" of the user's own, without such an envelope, stays.
 */
export function unwrapImageDescription(text: string): string {
  if (!marker.test(text) && !userTextLine.test(text)) return text
  const content = text.replace(/^\s*\[image\][^\S\n]*\n?/i, "")
  const userText = envelope.exec(content)?.[1]?.trim()
  if (userText === undefined) return content.replace(/\n[^\S\n]*Description:\s*\n[\s\S]*$/i, "").trim()
  return /^Process the attached file\(s\)\.$/i.test(userText) ? "" : userText
}
