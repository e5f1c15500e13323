/**
 * Whether a line begins 30 lists within each other, or 30 images are nested. The parser can take seconds to find their
 * end.
 */
export const isNestedTooDeeply = (text: string) =>
  /^[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+){30}/m.test(text) || /(?:!\[(?:(?!!\[)[^\]])*){30}/.test(text)
