/**
 * Puts a URL in "<>" if Chinese or Japanese punctuation follows, as in "见https://a.b/c，**点击**". Markdown would take
 * everything up to the next space for a part of it, including the marks of bold text.
 */
export const delimitUrls = (piece: string) =>
  piece.replace(
    /(?<!\]\(|[<[\w])https?:\/\/[^\s<>\u3000-\u303f\uff00-\uffef]{0,2000}?[\p{L}\d_/](?=[*_)]{0,3}[\u3000-\u303f\uff00-\uffef])/gu,
    "<$&>",
  )
