/**
 * Whether a line begins 30 lists or 200 quotations within each other, or 30 images are nested. The parser can take
 * seconds to find their end.
 */
export const isNestedTooDeeply = (text: string) =>
  /^[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+){30}|^(?:[ \t]*>){200}/m.test(text) ||
  /(?:!\[(?:(?!!\[)[^\]])*){30}/.test(text)
