/** Whether lists or images are nested at least 30 levels deep. The parser can take seconds to find their end. */
export const isNestedTooDeeply = (text: string) =>
  /^[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+){30}/m.test(text) || /(?:!\[(?:(?!!\[)[^\]])*){30}/.test(text)
