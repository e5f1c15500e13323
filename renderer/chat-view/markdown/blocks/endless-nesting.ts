/** Lists or pictures within each other, of which the package takes seconds to find the end. */
export const isNestedWithoutEnd = (text: string) =>
  /^[ \t]*(?:(?:[-+*]|\d{1,9}[.)])[ \t]+){30}/m.test(text) || /(?:!\[(?:(?!!\[)[^\]])*){30}/.test(text)
