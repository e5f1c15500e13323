/** For a text that is Chinese in every language, where it stands among others: in a toast, say. */
export const inChinese = (text: string) => <span lang="zh">{text}</span>
