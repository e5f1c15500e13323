/**
 * Chinese and Japanese have no blank behind an address. Markdown would take all up to the next one for a part of it, with
 * the marks of bold words.
 */
export const endAddresses = (piece: string) =>
  piece.replace(
    /(?<!\]\(|[<[\w])https?:\/\/[^\s<>\u3000-\u303f\uff00-\uffef]{0,2000}?[\p{L}\d_/](?=[*_)]{0,3}[\u3000-\u303f\uff00-\uffef])/gu,
    "<$&>",
  )
