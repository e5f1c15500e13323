const marker = /\[image\]/i
const userTextLine = /^User text:/im
const envelope = /^User text:\s*\n([\s\S]*?)(?:\nDescription:\s*\n[\s\S]*)?$/i

/**
 * Returns only the user's text of a prompt that was sent together with a description of its images, for a model without
 * vision support. A "Description:" that the user wrote without such an envelope stays.
 */
export function unwrapImageDescription(text: string): string {
  if (!marker.test(text) && !userTextLine.test(text)) return text
  const content = text.replace(/^\s*\[image\][^\S\n]*\n?/i, "")
  const userText = envelope.exec(content)?.[1]?.trim()
  if (userText === undefined) return content.replace(/\n[^\S\n]*Description:\s*\n[\s\S]*$/i, "").trim()
  return /^Process the attached file\(s\)\.$/i.test(userText) ? "" : userText
}
