/** Marks a text as Chinese that isn't translated, but shown among texts in the user's language, as in a toast. */
export const inChinese = (text: string) => <span lang="zh">{text}</span>
